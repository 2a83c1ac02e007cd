import { framesOf, SAMPLE_RATE } from '../../mixer/rate';
import { deviceIdOf, type Endpoint, type Sink, type SoundSource } from '../output-devices';
import { createSilenceWatch } from '../silence';
import {
  type BufferAttr,
  type ChannelMap,
  FLOAT_32,
  NONE,
  type Pointer,
  pulse,
  streamFlags,
  streamState,
} from './library';

/** What is mixed at once, in frames: 5 ms. */
const BLOCK = 256;
const FIRST_LEAD = 4 * BLOCK;
const LONGEST_LEAD = 16 * BLOCK;
/**
 * While something sounds, so much more is mixed ahead: sound servers pause for 20 ms now and then. A
 * GO into silence needn't wait for that. The server gets time to begin with the sound first.
 */
const RESERVE = 4 * BLOCK;
const BEGINNING = framesOf(200);

export interface PulseOutput extends Sink {
  readonly state: 'opening' | 'open' | 'failed';
  readonly isRunning: boolean;
  /** Gives the device what it has room for. */
  fill(): void;
}

/** One device of the sound server, played with its own channels and on no other device ever. */
export function createPulseOutput(
  context: Pointer,
  endpoint: Endpoint,
  map: ChannelMap,
  source: SoundSource,
): PulseOutput {
  const { channels } = map;
  const bytesAFrame = 4 * channels;
  const block = new Float32Array(BLOCK * channels);
  let lead = FIRST_LEAD;
  let reserve = 0;
  let gaps = 0;
  let lastGap = -1;
  let isRunning = false;
  let lastFill = 0;

  const buffer = (): BufferAttr => ({
    maxlength: NONE,
    tlength: (lead + reserve) * bytesAFrame,
    // After a gap the server waits until its buffer is full, so that one gap doesn't become many.
    prebuf: NONE,
    minreq: BLOCK * bytesAFrame,
    fragsize: NONE,
  });
  const done = (operation: Pointer) => operation && pulse.pa_operation_unref(operation);

  const stream = pulse.pa_stream_new(
    context,
    'Tavolen',
    { format: FLOAT_32, rate: SAMPLE_RATE, channels },
    map,
  );
  const flags = streamFlags.startCorked | streamFlags.dontMove | streamFlags.adjustLatency;
  pulse.pa_stream_connect_playback(stream, deviceIdOf(endpoint), buffer(), flags, null, null);

  function setLead(frames: number, more = reserve): void {
    const next = Math.min(LONGEST_LEAD, Math.max(FIRST_LEAD, frames));
    if (next === lead && more === reserve) return;
    lead = next;
    reserve = more;
    done(pulse.pa_stream_set_buffer_attr(stream, buffer(), null, null));
  }
  const watchSilence = createSilenceWatch(() => setLead(reserve > 0 ? lead : lead - BLOCK, 0));
  let heard = 0;

  /**
   * Mixes further ahead from now on when there was a gap, or nearly one: when the device had
   * already played more than half of what it held.
   */
  function checkPace(): void {
    const now = performance.now();
    const missed = pulse.pa_stream_get_underflow_index(stream);
    const isGap = missed !== lastGap;
    const isClose = ((now - lastFill) * SAMPLE_RATE) / 1000 > (lead + reserve) / 2;
    lastFill = now;
    lastGap = missed;
    if (isGap) gaps += 1;
    if (isGap || isClose) setLead(lead + BLOCK);
  }

  return {
    get state() {
      const state = pulse.pa_stream_get_state(stream);
      if (state === streamState.ready) return 'open';
      return state === streamState.failed || state === streamState.terminated
        ? 'failed'
        : 'opening';
    },
    get isRunning() {
      return isRunning;
    },
    get lead() {
      return lead + reserve;
    },
    get gaps() {
      return gaps;
    },

    async start() {
      done(pulse.pa_stream_cork(stream, 0, null, null));
      lastFill = performance.now();
      isRunning = true;
    },
    stop() {
      if (!isRunning) return;
      isRunning = false;
      done(pulse.pa_stream_cork(stream, 1, null, null));
      done(pulse.pa_stream_flush(stream, null, null));
    },
    close() {
      isRunning = false;
      pulse.pa_stream_disconnect(stream);
      pulse.pa_stream_unref(stream);
    },

    fill() {
      checkPace();
      const room = pulse.pa_stream_writable_size(stream) / bytesAFrame;
      for (let left = room; left >= BLOCK; left -= BLOCK) {
        source.render(block, channels);
        pulse.pa_stream_write(stream, block, block.byteLength, null, 0, 0);
        watchSilence(BLOCK, source.voices());
        heard = source.voices() > 0 ? heard + BLOCK : 0;
      }
      if (heard > BEGINNING) setLead(lead, RESERVE);
    },
  };
}
