import { SAMPLE_RATE } from '../../mixer/rate';
import type { Replaceable } from '../../mixer/timeline';
import { BLOCK, MOST_WAITING } from '../mix-ahead';
import { deviceIdOf, type Endpoint, type Sink, type SoundSource } from '../output-devices';
import { createArrivals } from './arrivals';
import {
  type ChannelMap,
  FLOAT_32,
  NONE,
  type Pointer,
  pulse,
  readBufferAttr,
  seekFrom,
  streamFlags,
  streamState,
} from './library';
import { askForTiming } from './timing';

export interface PulseOutput extends Sink {
  readonly state: 'opening' | 'open' | 'failed';
  readonly isRunning: boolean;
  readonly replaceable: Replaceable;
  /** Gives the device what it has room for. */
  fill(): void;
}

interface PulseOutputNeeds {
  context: Pointer;
  endpoint: Endpoint;
  map: ChannelMap;
  source: SoundSource;
  /** Takes what the server has sent, and waits so long for it at most. */
  takeNews(longestMs: number): void;
}

/** A server that hangs for longer may have gone, and the next orders wait. */
const LONGEST_ANSWER_MS = 50;
const ANSWER_TURN_MS = 1;

/** One device of the sound server, played with its own channels and on no other device ever. */
export function createPulseOutput({
  context,
  endpoint,
  map,
  source,
  takeNews,
}: PulseOutputNeeds): PulseOutput {
  const { channels } = map;
  const bytesAFrame = 4 * channels;
  let isRunning = false;
  let lastGap = -1;
  let gaps = 0;
  /** The next frames begin so many frames before the end of what the server has. */
  let back = 0;
  let isOverSilence = false;
  /** So many frames wait in the server, so many more have room, and so many it takes at once. */
  let waiting = 0;
  let room = 0;
  let taken = BLOCK;
  /** So much more it had taken when it was last asked for that, just before an order. */
  let untold = 0;
  /** So many frames are mixed and not yet written. */
  let mixed = 0;

  const done = (operation: Pointer) => operation && pulse.pa_operation_unref(operation);

  const stream = pulse.pa_stream_new(
    context,
    'Tavolen',
    { format: FLOAT_32, rate: SAMPLE_RATE, channels },
    map,
  );
  const buffer = {
    maxlength: NONE,
    tlength: MOST_WAITING * bytesAFrame,
    // After a gap the server waits until its buffer is full, so that one gap doesn't become many.
    prebuf: NONE,
    minreq: BLOCK * bytesAFrame,
    fragsize: NONE,
  };
  // What the device has can't be replaced everywhere, so as little as possible is to lie there.
  const flags = streamFlags.startCorked | streamFlags.dontMove | streamFlags.earlyRequests;
  pulse.pa_stream_connect_playback(stream, deviceIdOf(endpoint), buffer, flags, null, null);

  const arrivals = createArrivals(stream, bytesAFrame);

  function getState(): PulseOutput['state'] {
    const state = pulse.pa_stream_get_state(stream);
    if (state === streamState.ready) return 'open';
    return state === streamState.failed || state === streamState.terminated ? 'failed' : 'opening';
  }

  /** Of a server that has gone, the last answer holds. */
  function askServer(): void {
    if (getState() !== 'open') return;
    const { tlength, minreq } = readBufferAttr(pulse.pa_stream_get_buffer_attr(stream));
    room = pulse.pa_stream_writable_size(stream) / bytesAFrame;
    waiting = tlength / bytesAFrame - room;
    taken = minreq / bytesAFrame;
  }

  /**
   * The server tells in steps, and late, what it has taken, so it is asked before each order. While it
   * doesn't answer, it wouldn't take the order's sound either.
   */
  function askWhatIsTaken(): void {
    const question = askForTiming(stream);
    const latest = performance.now() + LONGEST_ANSWER_MS;
    while (question?.isAnswered === false && performance.now() < latest) takeNews(ANSWER_TURN_MS);
    const timing = question?.end();
    askServer();
    if (!timing || timing.write_index_corrupt) return;
    untold = Math.max(0, waiting - (timing.write_index - timing.read_index) / bytesAFrame);
  }

  function write(samples: Float32Array): void {
    const { byteLength } = samples;
    if (back > 0 && isOverSilence) {
      // Wherever the server is by then, it plays this next.
      pulse.pa_stream_write(stream, samples, byteLength, null, 0, seekFrom.played);
    } else {
      const offset = -back * bytesAFrame;
      pulse.pa_stream_write(stream, samples, byteLength, null, offset, seekFrom.written);
      arrivals.wrote(byteLength, back > 0);
    }
    back = 0;
  }

  return {
    get state() {
      return getState();
    },
    get isRunning() {
      return isRunning;
    },
    get lead() {
      return taken + arrivals.slack;
    },
    get gaps() {
      return gaps;
    },

    replaceable: {
      get frames() {
        askServer();
        return Math.max(0, waiting - untold - back + mixed - taken - arrivals.slack);
      },
      look: askWhatIsTaken,
      replace(frames, silence) {
        back += frames;
        // Else the last sound before them, which still waits here, would be cut off.
        isOverSilence = silence >= waiting - untold - back;
      },
    },

    async start() {
      done(pulse.pa_stream_cork(stream, 0, null, null));
      isRunning = true;
    },
    stop() {
      if (!isRunning) return;
      isRunning = false;
      back = 0;
      done(pulse.pa_stream_cork(stream, 1, null, null));
      done(pulse.pa_stream_flush(stream, null, null));
    },
    close() {
      isRunning = false;
      pulse.pa_stream_disconnect(stream);
      pulse.pa_stream_unref(stream);
    },

    fill() {
      const gap = pulse.pa_stream_get_underflow_index(stream);
      if (gap !== lastGap) gaps += 1;
      lastGap = gap;
      askServer();
      untold = 0;
      const frames = BLOCK * Math.floor((room + back) / BLOCK);
      if (frames <= 0) return;
      const samples = new Float32Array(frames * channels);
      for (; mixed < frames; mixed += BLOCK) {
        source.render(samples.subarray(mixed * channels, (mixed + BLOCK) * channels), channels);
      }
      mixed = 0;
      // What replaces other sound takes all of that away as it arrives. In several pieces, the first one
      // could end before the next is there.
      write(samples);
    },
  };
}
