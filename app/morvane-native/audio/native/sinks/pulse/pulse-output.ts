import type { Clock } from '../../../../../morvane-core/clock';
import { SAMPLE_RATE } from '../../mixer/rate';
import { BLOCK, createMixAhead } from '../mix-ahead';
import { deviceIdOf, type Endpoint, type Sink, type SoundSource } from '../output-devices';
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

export interface PulseOutput extends Sink {
  readonly state: 'opening' | 'open' | 'failed';
  readonly isRunning: boolean;
  /** Gives the device what it has room for. */
  fill(): void;
}

interface PulseOutputNeeds {
  clock: Pick<Clock, 'now'>;
  context: Pointer;
  endpoint: Endpoint;
  map: ChannelMap;
  source: SoundSource;
}

/** One device of the sound server, played with its own channels and on no other device ever. */
export function createPulseOutput({
  clock,
  context,
  endpoint,
  map,
  source,
}: PulseOutputNeeds): PulseOutput {
  const { channels } = map;
  const bytesAFrame = 4 * channels;
  let lastGap = -1;
  let isRunning = false;

  const ahead = createMixAhead({
    clock,
    source,
    channels,
    // The server's own, and the device's.
    buffers: 2,
    write: (block) => pulse.pa_stream_write(stream, block, block.byteLength, null, 0, 0),
    onLead: () => done(pulse.pa_stream_set_buffer_attr(stream, buffer(), null, null)),
  });
  const buffer = (): BufferAttr => ({
    maxlength: NONE,
    tlength: ahead.lead * bytesAFrame,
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
      return ahead.lead;
    },
    get gaps() {
      return ahead.gaps;
    },

    async start() {
      done(pulse.pa_stream_cork(stream, 0, null, null));
      ahead.begin();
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
      const gap = pulse.pa_stream_get_underflow_index(stream);
      const hadGap = gap !== lastGap;
      lastGap = gap;
      ahead.fill(pulse.pa_stream_writable_size(stream) / bytesAFrame, hadGap);
    },
  };
}
