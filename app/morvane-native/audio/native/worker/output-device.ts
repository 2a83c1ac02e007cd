import type { Clock } from '../../../../morvane-core/clock';
import { errorText } from '../../../../morvane-core/error-text';
import type { createQueue } from '../../../../morvane-core/queue';
import type { Mixer } from '../mixer/mixer';
import { framesOf } from '../mixer/rate';
import { createTimeline } from '../mixer/timeline';
import { createCaptureDevice } from '../sinks/capture-device';
import { MOST_WAITING } from '../sinks/mix-ahead';
import type { Endpoint, OutputDevices, Sink } from '../sinks/output-devices';
import { ANY_DEVICE, findOutput, listOutputs } from './find-output';
import { createLeftDevices } from './left-devices';
import { inNumbers, type StreamState, tellStream } from './stream-state';

/**
 * A device plays on for so long after it was stopped or closed: what fades out is heard to its end,
 * and the next cue finds the device running.
 */
export const LINGER_MS = 1000;
const LOOK_MS = 500;
/**
 * A device that asks for no sound during so many looks has died, whatever the system says of it.
 */
const LOOKS = 5;
/** The same after a start: some devices take long before they first ask for sound. */
const LOOKS_AT_START = 20;
/**
 * A device that stands still takes as much sound as it can hold. One that asks for more than this
 * plays.
 */
const MORE_THAN_HELD = MOST_WAITING + framesOf(100);

/**
 * The device on which the mixer is heard. While it isn't there, a stand-in plays in its place, and
 * it is taken once it plays.
 */
export interface OutputDevice {
  /** The endpoint that is open. */
  endpoint(): Endpoint | null;
  /** Why nobody hears it, in words for the operator. */
  unheard(): string | null;
  /**
   * Another device is left for this one. An empty id means the default one. With no device at all,
   * it is awaited, and so is one that has gone: `before` is that device as it was.
   */
  open(endpointId: string, before?: Endpoint): Promise<Endpoint>;
  /** Other devices have taken the place of all that there were. What is heard goes on there. */
  moveOn(): Promise<void>;
  start(): Promise<void>;
  /** The mixer is then where the device was. */
  stop(): void;
  close(): void;
  /** Changes the mixer, on the first frame that can still be changed. */
  change(order: () => void): void;
  /** Lets go at once of this device, and of those that it has followed. */
  end(): void;
}

export interface OutputDeviceNeeds {
  clock: Clock;
  devices: OutputDevices;
  mixer: Mixer;
  state: StreamState;
  /** What the device does by itself waits for the orders before it. */
  queue: ReturnType<typeof createQueue>;
  /** The device has gone: voices and timecode play on, and nobody hears them. */
  lost(error: string): void;
  /** This device was awaited, and plays. */
  restored(endpoint: Endpoint): void;
}

interface OpenDevice {
  endpoint: Endpoint;
  sink: Sink;
  /** Why the device isn't there. Until it is, `sink` is a stand-in that nobody hears. */
  missing: string | null;
}

export function createOutputDevice({
  clock,
  devices,
  mixer,
  state,
  queue,
  lost,
  restored,
}: OutputDeviceNeeds): OutputDevice {
  let open: OpenDevice | null = null;
  /**
   * The device that has gone, there again, while it plays silence to show that it plays at all: it has
   * asked for so many frames.
   */
  let onTrial: { endpoint: Endpoint; sink: Sink; asked: number } | null = null;
  let running = false;
  let looksLeft = 0;
  const left = createLeftDevices(clock, LINGER_MS);
  const { change, render: mix } = createTimeline({
    mixer,
    replaceable: () => open?.sink.replaceable,
    tell(now) {
      mixer.tell(now);
      tellStream(state, now, open?.sink);
    },
  });

  function render(target: Float32Array, channels: number): void {
    // A device that stands still is given the same frames again and again.
    if (mix(target, channels)) looksLeft = LOOKS;
  }

  /** What is opened plays the mixer's sound as long as it is the open one. */
  async function openSink(endpoint: Endpoint, from = devices): Promise<Sink> {
    const sink: Sink = await from.open(endpoint, {
      render(target, channels) {
        if (open?.sink === sink) return render(target, channels);
        left.render(sink, target);
        if (onTrial?.sink === sink) watchTrial(onTrial, target.length / channels);
      },
      voices: () => mixer.state.sounding + mixer.state.ltc.size,
      lost: (error) =>
        queue(async () => (onTrial?.sink === sink ? endTrial() : loseDevice(sink, error))),
    });
    return sink;
  }

  async function openDevice(endpointId: string, before?: Endpoint): Promise<Endpoint> {
    const outputs = await listOutputs(devices, clock);
    if (outputs.length === 0) return awaitDevice(endpointId);
    const endpoint = findOutput(outputs, endpointId);
    if (!endpoint && before) return awaitAgain(before);
    if (!endpoint) throw new Error('The selected audio output is not connected.');
    if (open?.endpoint.id === endpoint.id && open.missing === null) return open.endpoint;
    const wasRunning = running;
    const wasMissing = typeof open?.missing === 'string';
    endTrial();
    const sink = await openSink(endpoint);
    leaveDevice();
    open = { endpoint, sink, missing: null };
    state.numbers[inNumbers.lead] = sink.lead;
    if (wasRunning) {
      try {
        await startDevice();
      } catch (error) {
        await loseDevice(sink, errorText(error), wasRunning);
        throw error;
      }
    }
    if (wasMissing) restored(endpoint);
    return endpoint;
  }

  /** There is no device at all. What plays already goes on waiting for its own. */
  async function awaitDevice(id: string): Promise<Endpoint> {
    if (open && (open.endpoint.id === id || mixer.state.sounding > 0)) return open.endpoint;
    const endpoint = { ...ANY_DEVICE, id };
    await putStandIn(endpoint, 'No audio output device found.', running);
    return endpoint;
  }

  /** This device has gone. What is silent already goes on waiting for its own. */
  async function awaitAgain(gone: Endpoint): Promise<Endpoint> {
    const isSilent = typeof open?.missing === 'string' && mixer.state.sounding > 0;
    if (open && (open.endpoint.id === gone.id || isSilent)) return open.endpoint;
    const wasRunning = running;
    leaveDevice();
    await putStandIn(gone, `${gone.name} is no longer connected.`, wasRunning);
    return gone;
  }

  async function moveOn(): Promise<void> {
    if (open?.missing !== null) return;
    // None of the others has its id, and they may still be coming. One that refuses is asked again once
    // this one has gone.
    open.endpoint = { ...open.endpoint, id: ANY_DEVICE.id };
    await openDevice(ANY_DEVICE.id).then(restored, () => {});
  }

  async function loseDevice(gone: Sink, error: string, wasRunning = running): Promise<void> {
    if (open?.sink !== gone) return;
    await putStandIn(open.endpoint, error, wasRunning);
    lost(error);
  }

  /**
   * Plays in the place of a device that isn't there, so that cues and timecode run on and are where
   * they should be when it comes.
   */
  async function putStandIn(endpoint: Endpoint, missing: string, isToRun: boolean): Promise<void> {
    closeDevice();
    const nobody = createCaptureDevice(clock, { outputs: endpoint.channels });
    const sink = await openSink(endpoint, nobody);
    open = { endpoint, sink, missing };
    if (isToRun) await startDevice();
  }

  /** It may be there and still stand still, so the stand-in plays on until the device does. */
  async function tryDevice(endpoint: Endpoint): Promise<void> {
    const sink = await openSink(endpoint);
    onTrial = { endpoint, sink, asked: 0 };
    await sink.start().catch(endTrial);
  }

  function watchTrial(trial: NonNullable<typeof onTrial>, frames: number): void {
    trial.asked += frames;
    if (trial.asked > MORE_THAN_HELD) queue(async () => takeBack(trial));
  }

  /** The device plays, so it takes the place of its stand-in. */
  function takeBack(trial: NonNullable<typeof onTrial>): void {
    if (onTrial !== trial) return;
    const { endpoint, sink } = trial;
    onTrial = null;
    leaveDevice();
    open = { endpoint, sink, missing: null };
    running = true;
    looksLeft = LOOKS;
    restored(endpoint);
  }

  function endTrial(): void {
    onTrial?.sink.close();
    onTrial = null;
  }

  /** Finds out whether the device has died, and asks for it again once it has. */
  async function lookAfterDevice(): Promise<void> {
    if (typeof open?.missing === 'string') {
      const endpoint = findOutput(await listOutputs(devices, clock), open.endpoint.id);
      if (!endpoint || onTrial?.endpoint.id === endpoint.id) return;
      endTrial();
      // A device that still refuses is asked again at the next look.
      await (running ? tryDevice(endpoint) : openDevice(endpoint.id)).catch(() => {});
    } else if (open && running) {
      looksLeft -= 1;
      const { endpoint, sink } = open;
      if (looksLeft === 0) await loseDevice(sink, `${endpoint.name} has stopped playing.`);
    }
  }
  /** One look after the other: a device may take long to refuse, and orders wait for it. */
  function lookLater(): void {
    clock.after(LOOK_MS, () => queue(lookAfterDevice).finally(lookLater));
  }
  lookLater();

  /**
   * What waits in the device is heard to its end. Voices that go on elsewhere fade out there, and fade
   * in again on the next device.
   */
  function leaveDevice(): void {
    if (!open) return;
    const { sink, endpoint } = open;
    change(() => mixer.breakOff());
    if (running) {
      left.add(sink, mixer.takeFading(endpoint.channels));
      running = false;
      open = null;
    }
    closeDevice();
  }

  async function startDevice(): Promise<void> {
    if (!open) throw new Error('No audio output is open.');
    if (running) return;
    looksLeft = LOOKS_AT_START;
    await open.sink.start();
    running = true;
  }

  function stopDevice(): void {
    endTrial();
    change(() => mixer.halt());
    open?.sink.stop();
    running = false;
  }

  function closeDevice(): void {
    stopDevice();
    open?.sink.close();
    open = null;
  }

  return {
    endpoint: () => open?.endpoint ?? null,
    unheard: () => open?.missing ?? null,
    open: openDevice,
    moveOn,
    start: startDevice,
    stop: stopDevice,
    close: closeDevice,
    change,
    end() {
      closeDevice();
      left.end();
    },
  };
}
