/** Connects MIDI ports, and sends MIDI Time Code. One port pair always leads back to itself. */
import { Input } from '@julusian/midi/lazy';
import type { MidiPort } from '../../../bridge/requests/midi';
import { createSystemClock } from '../../../morvane-core/clock';
import type { MidiModule, NativeMessage } from '../module';
import { isCompleteMessage } from './ports/complete-message';
import { createConnections } from './ports/connections';
import { LOOPBACK, namePorts } from './ports/port-names';
import { openSystemPort, systemPorts } from './ports/system-ports';
import { createMtcSessions } from './timecode/mtc-sessions';
import { threadTime } from './timecode/timeline';
import { createOutputThread } from './worker/output-thread';

const CLOCK = 0xf8;

const clock = createSystemClock();
let onMessage = (_message: NativeMessage): void => {};

/**
 * The id serves as the name too, and the time of this call as the timestamp unless the caller
 * passes an earlier one.
 */
function receive(id: string, data: ArrayLike<number>, timestamp = clock.now()): void {
  onMessage({ deviceId: id, deviceName: id, timestamp, data });
}

const connected = new Map<string, Input>();
const inputs = createConnections({
  what: 'input',
  clock,
  list: () => namePorts(systemPorts('inputs')),
  connect({ id, system }) {
    if (id === LOOPBACK) return;
    const input = new Input();
    // The library would leave out time code together with the MIDI clock, so the next line does
    // that.
    input.ignoreTypes(true, false, true);
    input.on('messageBuffer', (_sinceLast, data) => data[0] !== CLOCK && receive(id, data));
    openSystemPort(input, system);
    // Kept only once opening has succeeded: `openSystemPort` destroys the input itself when it
    // throws.
    connected.set(id, input);
  },
  disconnect(id) {
    connected.get(id)?.destroy();
    connected.delete(id);
  },
});

/**
 * The callbacks use `outputs` and `timecode`, which are declared below. That works because reports
 * and the exit come as events, after the module has been evaluated.
 */
const thread = createOutputThread({
  onReport(report) {
    if ('lost' in report) {
      console.warn(`[midi] the output "${report.lost}" has failed: ${report.error}`);
      // The port still counts as open but is no longer linked, so the next look, within 250 ms,
      // connects it again if it is listed.
      outputs.lost(report.lost);
    } else if (inputs.isOpen(LOOPBACK)) {
      // The thread stamps by `threadTime`, so the message's age is taken off the current time:
      // stamped at 5000 and handled at 5003, it is dated 3 ms back.
      receive(LOOPBACK, report.loopback, clock.now() - (threadTime() - report.at));
    }
  },
  onDied() {
    // This forgets the outputs, so they stay closed until somebody opens them again.
    outputs.closeAll();
    timecode.end('The MIDI output has failed.');
  },
});
const outputs = createConnections({
  what: 'output',
  clock,
  list: () => namePorts(systemPorts('outputs')),
  connect: thread.open,
  // Unlike opening, this doesn't wait. The thread carries out orders in turn, so messages sent
  // before still go out first.
  disconnect: (id) => thread.send({ close: id }),
});
const timecode = createMtcSessions({
  follow: (order) => thread.send({ follow: order }),
  stop: (session) => thread.send({ stop: session }),
});

const rows = (direction: 'input' | 'output'): MidiPort[] =>
  namePorts(systemPorts(`${direction}s`)).map(({ id }) => ({
    id,
    name: id,
    direction,
    connected: true,
    backend: id === LOOPBACK ? 'loopback' : 'rtmidi',
  }));

const midi: MidiModule = {
  listInputs: () => rows('input'),
  listOutputs: () => rows('output'),
  openInput: inputs.open,
  openOutput: outputs.open,
  closeInput(id) {
    inputs.close(id);
    return { ok: true };
  },
  closeAllInputs() {
    inputs.closeAll();
    return { ok: true };
  },
  closeOutput(id) {
    // Comes first, so that the thread stops the time code before it closes the output. Later calls
    // for these sessions answer with this reason.
    timecode.end(`The MIDI output "${id}" was closed.`, id);
    outputs.close(id);
    return { ok: true };
  },
  closeAllOutputs() {
    timecode.end('The MIDI outputs were closed.');
    outputs.closeAll();
    return { ok: true };
  },
  sendMessage(id, bytes) {
    // Checked before it is handed over, because an error while sending makes the thread close the
    // whole output.
    if (!isCompleteMessage(bytes)) return { ok: false, error: 'This is no complete MIDI message.' };
    if (!outputs.isOpen(id)) return { ok: false, error: `The MIDI output "${id}" is not open.` };
    // Success only means handed over: an unplugged port still counts as open, and the thread drops
    // what is sent to it.
    thread.send({ send: bytes, to: id });
    return { ok: true };
  },
  setMessageCallback(callback) {
    onMessage = callback;
  },
  ...timecode,
};

// A module offers its operations one by one.
export const {
  listInputs,
  listOutputs,
  openInput,
  openOutput,
  closeInput,
  closeOutput,
  closeAllInputs,
  closeAllOutputs,
  sendMessage,
  setMessageCallback,
  startMtcOutput,
  pauseMtcOutput,
  resumeMtcOutput,
  seekMtcOutput,
  stopMtcOutput,
  getMtcOutputState,
} = midi;
