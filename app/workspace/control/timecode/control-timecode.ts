import type { MidiPort } from '../../../bridge/requests/midi';
import { noMtcYet, readQuarterFrame } from '../../../morvane-core/control/mtc';
import type { Needs } from '../../services';
import type { MidiConsumer } from '../midi/refresh';

/** A running time that the page keeps, by its own clock or by MIDI time code. */
export interface ControlTimecode {
  /** The time in seconds; it stays when nothing moves it. */
  getTimecode(): number;
  /** Has the time run or stand still, as the settings say. */
  configureControlTimecodeRuntime(): void;
  /** Listens for MIDI time code. */
  mtc: MidiConsumer;
}

const QUARTER_FRAME = 0xf1;

export function createControlTimecode(services: Needs<'clock' | 'settings'>): ControlTimecode {
  let decoder = noMtcYet;
  /** Where the time stood, and since when it runs on from there; null while it stands still. */
  let seconds = 0;
  let since: number | null = null;

  function follows(source: string): boolean {
    const { timecode } = services.settings.document.control;
    return timecode.enabled && timecode.source === source;
  }

  const getTimecode = () =>
    since === null ? seconds : seconds + (services.clock.now() - since) / 1000;

  return {
    getTimecode,

    configureControlTimecodeRuntime() {
      seconds = getTimecode();
      since = follows('Internal') ? services.clock.now() : null;
    },

    mtc: {
      name: 'mtc',
      isNeeded: () => follows('MTC'),
      choose: (inputs: readonly MidiPort[]) => inputs.map(({ id }) => id),
      hear({ data: [status, data] }) {
        if (status !== QUARTER_FRAME || !follows('MTC')) return;
        decoder = readQuarterFrame(decoder, data);
        seconds = decoder.seconds ?? seconds;
      },
    },
  };
}
