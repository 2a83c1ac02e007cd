import type { MidiPort } from '../../../bridge/requests/midi';
import { noMtcYet, readQuarterFrame } from '../../../morvane-core/control/mtc';
import type { Needs } from '../../services';
import type { MidiConsumer } from '../midi/refresh';

/** A running time that the page keeps, from its own clock or from MIDI time code. */
export interface ControlTimecode {
  /** The time in seconds; it stays when nothing moves it. */
  getTimecode(): number;
  /** Starts or stops the page's own clock, as the settings say. */
  configureControlTimecodeRuntime(): void;
  /** Listens for MIDI time code. */
  mtc: MidiConsumer;
}

const SHORTEST_TICK_MS = 10;
const QUARTER_FRAME = 0xf1;

export function createControlTimecode(services: Needs<'clock' | 'settings'>): ControlTimecode {
  let timecode = 0;
  let decoder = noMtcYet;
  let stopClock = () => {};

  const chosen = () => services.settings.document.control.timecode;
  const follows = (source: string) => chosen().enabled && chosen().source === source;
  const frameRate = () => Number.parseFloat(chosen().frameRate) || 30;

  function emitControlTimecode(seconds: number, source: string): void {
    timecode = seconds;
    const detail = { seconds, source, frameRate: frameRate() };
    globalThis.window?.dispatchEvent(new CustomEvent('morvane-timecode', { detail }));
  }

  return {
    getTimecode: () => timecode,

    configureControlTimecodeRuntime() {
      const { clock } = services;
      stopClock();
      stopClock = () => {};
      if (!follows('Internal')) return;
      // The clock goes on from the time that it showed last.
      const startedAt = clock.now() - timecode * 1000;
      stopClock = clock.every(Math.max(SHORTEST_TICK_MS, Math.round(1000 / frameRate())), () =>
        emitControlTimecode((clock.now() - startedAt) / 1000, 'Internal'),
      );
    },

    mtc: {
      name: 'mtc',
      isNeeded: () => follows('MTC'),
      choose: (inputs: readonly MidiPort[]) => inputs.map(({ id }) => id),
      hear({ data: [status, data] }) {
        if (status !== QUARTER_FRAME || !follows('MTC')) return;
        decoder = readQuarterFrame(decoder, data);
        if (decoder.seconds !== null) emitControlTimecode(decoder.seconds, 'MTC');
      },
    },
  };
}
