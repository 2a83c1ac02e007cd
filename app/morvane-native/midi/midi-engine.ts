import { number } from '../../bridge/arguments';
import type { Result } from '../../bridge/request';
import type { MidiMessage, MidiPort, MtcStart, TimecodeState } from '../../bridge/requests/midi';
import type { Clock } from '../../morvane-core/clock';
import { errorText } from '../../morvane-core/error-text';
import { createSignal } from '../../morvane-core/signal';
import { isCompleteMessage } from './native/ports/complete-message';
import { createConnections, type OpenedPort } from './native/ports/connections';
import { createInputs } from './native/ports/inputs';
import { LOOPBACK, namePorts } from './native/ports/port-names';
import { systemPorts } from './native/ports/system-ports';
import { createMtcSessions } from './native/timecode/mtc-sessions';
import { threadTime } from './native/timecode/timeline';
import { createOutputThread } from './native/worker/output-thread';

/**
 * The machine's MIDI ports, and one pair that always leads back to itself. Whatever happens, an
 * operation answers. Only opening a port waits for its outcome.
 */
export interface MidiEngine {
  listInputs(): MidiPort[];
  listOutputs(): MidiPort[];
  /** Opening an open port succeeds. A device that is plugged in again goes on by itself. */
  openInput(id: string): OpenedPort;
  closeInput(id: string): Result;
  closeAllInputs(): Result;
  openOutput(id: string): OpenedPort;
  closeOutput(id: string): Result;
  closeAllOutputs(): Result;
  /** Opens the output when it isn't open yet. Takes three bytes at most. */
  sendMessage(id: string, bytes: readonly number[]): Result;
  /** Calls with each message of the open inputs. Returns the end of it. */
  onMessage(listener: (message: MidiMessage) => void): () => void;

  /** Sends MIDI Time Code, whatever the main thread does. Opens the output like `sendMessage`. */
  startMtcOutput(options: Partial<MtcStart>): TimecodeState;
  pauseMtcOutput(session: number): TimecodeState;
  resumeMtcOutput(session: number): TimecodeState;
  seekMtcOutput(session: number, frame: number): TimecodeState;
  stopMtcOutput(session: number): TimecodeState;
  getMtcOutputState(session: number): TimecodeState;
}

/** `threads` is the folder of the built threads. */
export function createMidiEngine(threads: string, clock: Clock): MidiEngine {
  const received = createSignal<[MidiMessage]>();
  const receive = (id: string, message: Iterable<number>, timestamp = clock.now()) =>
    received.emit(normalizeNativeMessage(id, message, timestamp));

  const inputs = createInputs(clock, receive);
  const thread = createOutputThread(threads, {
    onReport(report) {
      if ('lost' in report) {
        console.warn(`[midi] the output "${report.lost}" has failed: ${report.error}`);
        outputs.lost(report.lost);
      } else if (inputs.isOpen(LOOPBACK)) {
        receive(LOOPBACK, report.loopback, clock.now() - (threadTime() - report.at));
      }
    },
    onDied() {
      outputs.closeAll();
      timecode.end('The MIDI output has failed.');
    },
  });
  const outputs = createConnections({
    what: 'output',
    clock,
    list: () => namePorts(systemPorts('outputs')),
    connect: thread.open,
    disconnect: (id) => thread.send({ close: id }),
  });
  const timecode = createMtcSessions({
    follow: (order) => thread.send({ follow: order }),
    stop: (session) => thread.send({ stop: session }),
  });

  const ofSession = (operation: (session: number) => TimecodeState) =>
    answering((session: number) => operation(number(session, 0)));

  return {
    listInputs: () => list('input'),
    listOutputs: () => list('output'),
    openInput: answering(inputs.open),
    closeInput: answering((id) => {
      inputs.close(id);
      return { ok: true };
    }),
    closeAllInputs: answering(() => {
      inputs.closeAll();
      return { ok: true };
    }),
    openOutput: answering(outputs.open),
    closeOutput: answering((id) => {
      timecode.end(`The MIDI output "${id}" was closed.`, id);
      outputs.close(id);
      return { ok: true };
    }),
    closeAllOutputs: answering(() => {
      timecode.end('The MIDI outputs were closed.');
      outputs.closeAll();
      return { ok: true };
    }),
    sendMessage: answering((id, given) => {
      const opened = outputs.open(id);
      if (!opened.ok) return opened;
      const bytes = given.slice(0, 3).map(byte);
      if (!isCompleteMessage(bytes)) {
        return { ok: false, error: 'This is no complete MIDI message.' };
      }
      thread.send({ send: bytes, to: id });
      return { ok: true };
    }),
    onMessage: received.on,

    startMtcOutput: answering((options) => {
      const output = normalizeMtcOptions(options);
      const opened = outputs.open(output.deviceId);
      return opened.ok ? timecode.startMtcOutput(output) : opened;
    }),
    pauseMtcOutput: ofSession(timecode.pauseMtcOutput),
    resumeMtcOutput: ofSession(timecode.resumeMtcOutput),
    seekMtcOutput: answering((session, frame) =>
      timecode.seekMtcOutput(number(session, 0), number(frame, 0)),
    ),
    stopMtcOutput: ofSession(timecode.stopMtcOutput),
    getMtcOutputState: ofSession(timecode.getMtcOutputState),
  };
}

/** Libraries of the system may throw; then the answer says why. */
function answering<Args extends unknown[], Payload>(
  operation: (...args: Args) => Result<Payload>,
): (...args: Args) => Result<Payload> {
  return (...args) => {
    try {
      return operation(...args);
    } catch (error) {
      return { ok: false, error: errorText(error) };
    }
  };
}

function list(direction: 'input' | 'output'): MidiPort[] {
  try {
    return namePorts(systemPorts(`${direction}s`)).map(({ id }) => ({
      id,
      name: id,
      direction,
      connected: true,
      backend: id === LOOPBACK ? 'loopback' : 'rtmidi',
    }));
  } catch {
    return [];
  }
}

const byte = (value: unknown) => Math.min(255, Math.max(0, Math.trunc(Number(value)) || 0));

function normalizeNativeMessage(
  id: string,
  [status = 0, first = 0, second = 0]: Iterable<number>,
  timestamp: number,
): MidiMessage {
  return { deviceId: id, deviceName: id, timestamp, data: [status, first, second] };
}

function normalizeMtcOptions(options: Partial<MtcStart>): MtcStart {
  return {
    sessionId: number(options.sessionId, 0),
    deviceId: String(options.deviceId ?? ''),
    startFrame: number(options.startFrame, 0),
    actualFps: number(options.actualFps, 30),
    nominalFps: number(options.nominalFps, 30),
    mtcRateCode: number(options.mtcRateCode, 0),
    dropFrame: options.dropFrame === true,
  };
}
