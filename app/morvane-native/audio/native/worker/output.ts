import type { Clock } from '../../../../morvane-core/clock';
import { errorText } from '../../../../morvane-core/error-text';
import { createQueue } from '../../../../morvane-core/queue';
import { LtcSignal } from '../mixer/ltc-signal';
import type { Mixer } from '../mixer/mixer';
import { SAMPLE_RATE } from '../mixer/rate';
import { createCaptureDevice } from '../sinks/capture-device';
import type { Endpoint, OutputDevices, Sink, SoundSource } from '../sinks/output-devices';
import { findEndpoint } from './find-endpoint';
import type { LtcOrder, StreamOrder } from './messages';
import { inNumbers, type StreamState, writeBlock } from './stream-state';

/**
 * A device plays on for so long after it was stopped or closed: what fades out is heard to its end,
 * and the next cue finds the device running.
 */
const LINGER_MS = 1000;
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
const MORE_THAN_HELD = SAMPLE_RATE / 4;

export interface Output {
  /** Carries out one order after the other. Rejects with a text for the operator. */
  order(order: StreamOrder): Promise<void>;
  /** The endpoint that is open. */
  endpoint(): Endpoint | null;
  timecode(order: LtcOrder): void;
  /** Lets the device go at once. */
  end(): void;
}

interface OutputNeeds {
  clock: Clock;
  devices: OutputDevices;
  mixer: Mixer;
  state: StreamState;
  /** The device has gone: voices and timecode play on, and nobody hears them. */
  lost(error: string): void;
  /** The device plays again. */
  restored(): void;
}

interface OpenDevice {
  endpoint: Endpoint;
  sink: Sink;
  /** The device has gone. Until it is back, `sink` is a stand-in that nobody hears. */
  isGone: boolean;
}

/**
 * The one output stream. Pages open it for their voices; timecode keeps its device playing also
 * while the voices are held or the stream is closed.
 */
export function createOutput({
  clock,
  devices,
  mixer,
  state,
  lost,
  restored,
}: OutputNeeds): Output {
  let open: OpenDevice | null = null;
  /** The device that has gone, there again, while it plays silence to show that it plays at all. */
  let onTrial: Sink | null = null;
  let running = false;
  let looksLeft = 0;
  /** Whether the stream is open for voices. Timecode may need its device without that. */
  let forVoices = false;
  const queue = createQueue();
  let stopSettling = () => {};
  mixer.voicesHeld = true;

  function render(target: Float32Array, channels: number): void {
    looksLeft = LOOKS;
    mixer.render(target, channels);
    writeBlock(state, mixer, open?.sink, channels);
  }

  const source: SoundSource = { render, voices: () => mixer.sounding + mixer.ltc.size, lost() {} };

  async function openDevice(endpointId: string): Promise<Endpoint> {
    const endpoint = findEndpoint(await devices.endpoints(), endpointId);
    if (open?.endpoint.id === endpoint.id && !open.isGone) return open.endpoint;
    const wasRunning = running;
    const wasGone = open?.isGone === true;
    endTrial();
    if (!wasGone) closeDevice();
    const sink: Sink = await devices.open(endpoint, {
      ...source,
      lost: (error) => queue(() => loseDevice(sink, error)),
    });
    if (wasGone) {
      breakOffVoices();
      closeDevice();
    }
    open = { endpoint, sink, isGone: false };
    state.numbers[inNumbers.lead] = sink.lead;
    if (wasRunning) {
      try {
        await startDevice();
      } catch (error) {
        await loseDevice(sink, errorText(error), wasRunning);
        throw error;
      }
    }
    if (wasGone) restored();
    return endpoint;
  }

  /**
   * Puts a stand-in in the place of a device that has gone, so that cues and timecode run on and
   * are where they should be when it comes back.
   */
  async function loseDevice(sink: Sink, error: string, wasRunning = running): Promise<void> {
    if (open?.sink !== sink) return;
    const { endpoint } = open;
    closeDevice();
    const nobody = createCaptureDevice({ outputs: endpoint.channels });
    open = { endpoint, sink: await nobody.open(endpoint, source), isGone: true };
    if (wasRunning) await startDevice();
    lost(error);
  }

  /** It may be there and still stand still, so the stand-in plays on until the device does. */
  async function tryDevice(endpoint: Endpoint): Promise<void> {
    let asked = 0;
    const sink: Sink = await devices.open(endpoint, {
      render(target, channels) {
        if (open?.sink === sink) return render(target, channels);
        target.fill(0);
        asked += target.length / channels;
        if (asked > MORE_THAN_HELD) queue(async () => takeBack(endpoint, sink));
      },
      voices: () => (open?.sink === sink ? source.voices() : 0),
      lost: (error) => queue(async () => (onTrial === sink ? endTrial() : loseDevice(sink, error))),
    });
    onTrial = sink;
    await sink.start().catch(endTrial);
  }

  /** The device plays, so it takes the place of its stand-in. */
  function takeBack(endpoint: Endpoint, sink: Sink): void {
    if (onTrial !== sink) return;
    onTrial = null;
    breakOffVoices();
    closeDevice();
    open = { endpoint, sink, isGone: false };
    running = true;
    looksLeft = LOOKS;
    restored();
  }

  function endTrial(): void {
    onTrial?.close();
    onTrial = null;
  }

  /** Finds out whether the device has died, and asks for it again once it has. */
  async function lookAfterDevice(): Promise<void> {
    if (open?.isGone) {
      if (onTrial) return;
      const { id } = open.endpoint;
      const endpoint = (await devices.endpoints()).find((one) => one.id === id);
      if (!endpoint) return;
      // A device that still refuses is asked again at the next look.
      await (running ? tryDevice(endpoint) : openDevice(id)).catch(() => {});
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

  /** Lets the voices fade in on the device that is back, wherever they stand. */
  function breakOffVoices(): void {
    const { voicesHeld } = mixer;
    mixer.holdVoices();
    mixer.voicesHeld = voicesHeld;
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
    open?.sink.stop();
    running = false;
    mixer.halt();
    state.peaks.fill(0);
    state.rms.fill(0);
    state.numbers[inNumbers.soundingVoices] = 0;
  }

  function closeDevice(): void {
    stopDevice();
    open?.sink.close();
    open = null;
  }

  /** Stops or closes the device when neither voices nor timecode need it any more. */
  async function settle(): Promise<void> {
    if (mixer.ltc.size > 0) return;
    if (!forVoices) closeDevice();
    else if (mixer.voicesHeld) stopDevice();
  }
  function settleSoon(): void {
    stopSettling();
    stopSettling = clock.after(LINGER_MS, () => queue(settle));
  }

  /** To be called in turn: the session's start may still be waiting for a device. */
  async function stopTimecode(session: number): Promise<void> {
    mixer.ltc.delete(session);
    settleSoon();
  }

  async function carryOut(order: StreamOrder): Promise<void> {
    switch (order.stream) {
      case 'open':
        await openDevice(order.endpointId);
        forVoices = true;
        return;
      case 'start':
        await startDevice();
        mixer.voicesHeld = false;
        return;
      case 'stop':
        mixer.holdVoices();
        return settleSoon();
      case 'close':
        mixer.holdVoices();
        forVoices = false;
        if (order.atOnce) closeDevice();
        return settleSoon();
      case 'start-ltc': {
        const endpoint = open?.endpoint ?? (await openDevice(''));
        const { output } = order.settings;
        if (output >= endpoint.channels) {
          settleSoon();
          throw new Error(
            `Output ${output + 1} doesn't exist: ${endpoint.name} has ${endpoint.channels}.`,
          );
        }
        await startDevice();
        mixer.ltc.set(order.session, new LtcSignal(order.settings));
      }
    }
  }

  return {
    order: (order) => queue(() => carryOut(order)),
    endpoint: () => open?.endpoint ?? null,
    end() {
      endTrial();
      closeDevice();
    },

    timecode(order) {
      const signal = mixer.ltc.get(order.session);
      if (order.ltc === 'stop') queue(() => stopTimecode(order.session));
      else if (order.ltc === 'seek') signal?.seek(order.frame, order.number);
      else if (signal) signal.paused = order.ltc === 'pause';
    },
  };
}
