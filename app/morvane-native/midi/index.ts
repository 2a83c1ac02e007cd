/** The machine's MIDI as the main process uses it: whatever happens, an operation answers. */
import { number } from '../../bridge/arguments';
import type { Result, Skipped } from '../../bridge/request';
import type { MidiMessage, MidiPort, MtcStart, TimecodeState } from '../../bridge/requests/midi';
import { errorText } from '../../morvane-core/error-text';
import { createSignal } from '../../morvane-core/signal';
import { loadModule } from '../load-module';
import type { MidiModule, NativeMessage, OpenedPort } from './module';

export interface NativeMidi {
  listInputs(): MidiPort[];
  listOutputs(): MidiPort[];
  openInput(id: string): OpenedPort;
  closeInput(id: string): Result<Skipped>;
  closeAllInputs(): Result<Skipped>;
  openOutput(id: string): OpenedPort;
  closeOutput(id: string): Result<Skipped>;
  closeAllOutputs(): Result<Skipped>;
  /** Opens the output when it isn't open yet. Takes three bytes at most. */
  sendMessage(id: string, bytes: readonly number[]): Result<Skipped>;
  /** Calls with each message of the open inputs. Returns the end of it. */
  onMessage(listener: (message: MidiMessage) => void): () => void;

  startMtcOutput(options: Partial<MtcStart>): TimecodeState;
  pauseMtcOutput(session: number): TimecodeState;
  resumeMtcOutput(session: number): TimecodeState;
  seekMtcOutput(session: number, frame: number): TimecodeState;
  stopMtcOutput(session: number): TimecodeState;
  getMtcOutputState(session: number): TimecodeState;
}

const failure = (error: string) => ({ ok: false, error }) as const;
const noModule = failure('Native MIDI module is unavailable.');
const noTimecode = failure('Native MTC output is unavailable.');
const nothingToEnd = { ok: true, skipped: true } as const;

/** `folder` is this one in the built application. */
export function loadNativeMidi(folder: string): NativeMidi {
  const module = loadModule<MidiModule>(folder, 'morvane-midi').module ?? {};
  const received = createSignal<[MidiMessage]>();
  let listens = false;

  function listenToModule(): void {
    if (listens || !module.setMessageCallback) return;
    try {
      module.setMessageCallback((native) => received.emit(normalizeNativeMessage(native)));
      listens = true;
    } catch (error) {
      console.warn('[midi] no messages can be received yet', error);
    }
  }

  const list = (ports: (() => MidiPort[]) | undefined): MidiPort[] => {
    const answer = call(ports, []);
    return Array.isArray(answer) ? answer : [];
  };
  const openOutput = (id: string) => call(module.openOutput, noModule, id);

  return {
    listInputs: () => list(module.listInputs),
    listOutputs: () => list(module.listOutputs),
    openInput: (id) => call(module.openInput, noModule, id),
    closeInput: (id) => call(module.closeInput, nothingToEnd, id),
    closeAllInputs: () => call(module.closeAllInputs, nothingToEnd),
    openOutput,
    closeOutput: (id) => call(module.closeOutput, nothingToEnd, id),
    closeAllOutputs: () => call(module.closeAllOutputs, nothingToEnd),
    sendMessage(id, bytes) {
      if (!module.sendMessage) return noModule;
      const opened = openOutput(id);
      if (!opened.ok) return opened;
      return call(module.sendMessage, noModule, id, bytes.slice(0, 3).map(byte));
    },
    onMessage(listener) {
      const stop = received.on(listener);
      listenToModule();
      return stop;
    },

    startMtcOutput(options) {
      if (!module.startMtcOutput) return noTimecode;
      const output = normalizeMtcOptions(options);
      const opened = openOutput(output.deviceId);
      if (!opened.ok) return opened;
      return call(module.startMtcOutput, noTimecode, output);
    },
    pauseMtcOutput: (session) => call(module.pauseMtcOutput, noTimecode, number(session, 0)),
    resumeMtcOutput: (session) => call(module.resumeMtcOutput, noTimecode, number(session, 0)),
    seekMtcOutput: (session, frame) =>
      call(
        module.seekMtcOutput,
        failure('Native MTC seek is unavailable.'),
        number(session, 0),
        number(frame, 0),
      ),
    stopMtcOutput: (session) => call(module.stopMtcOutput, nothingToEnd, number(session, 0)),
    getMtcOutputState: (session) => call(module.getMtcOutputState, noTimecode, number(session, 0)),
  };
}

/** Answers `absent` when there is no such operation, or when it answers nothing. */
function call<Args extends unknown[], Reply, Absent>(
  operation: ((...args: Args) => Reply) | undefined,
  absent: Absent,
  ...args: Args
): Reply | Absent | ReturnType<typeof failure> {
  try {
    return operation?.(...args) ?? absent;
  } catch (error) {
    return failure(errorText(error));
  }
}

const byte = (value: unknown) => Math.min(255, Math.max(0, Math.trunc(Number(value)) || 0));

function normalizeNativeMessage(message: NativeMessage): MidiMessage {
  const { data } = message;
  return {
    deviceId: String(message.deviceId ?? ''),
    deviceName: String(message.deviceName ?? ''),
    timestamp: message.timestamp || Date.now(),
    data: [byte(data[0]), byte(data[1]), byte(data[2])],
  };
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
