import koffi from 'koffi';

/**
 * The client library of PulseAudio, which also speaks to PipeWire: all that we call of it, under
 * its own names. A connection and its streams live in one main loop, which only moves when it is
 * turned, and calls back only then.
 */

/** Something that the library keeps; 0n is nothing. */
export type Pointer = bigint;

const library = koffi.load('libpulse.so.0');

const sampleSpec = koffi.struct('pa_sample_spec', {
  format: 'int',
  rate: 'uint32_t',
  channels: 'uint8_t',
});
const channelMap = koffi.struct('pa_channel_map', {
  channels: 'uint8_t',
  map: koffi.array('int', 32),
});
const bufferAttr = koffi.struct('pa_buffer_attr', {
  maxlength: 'uint32_t',
  tlength: 'uint32_t',
  prebuf: 'uint32_t',
  minreq: 'uint32_t',
  fragsize: 'uint32_t',
});
/** The beginning of `pa_timing_info`, up to what we read. */
const timingInfo = koffi.struct('timing_info', {
  seconds: 'long',
  microseconds: 'long',
  synchronized_clocks: 'int',
  sink_usec: 'uint64_t',
  source_usec: 'uint64_t',
  transport_usec: 'uint64_t',
  playing: 'int',
  write_index_corrupt: 'int',
  write_index: 'int64_t',
  read_index_corrupt: 'int',
  read_index: 'int64_t',
});
/** The beginning of `pa_sink_info` and `pa_source_info`, which is the same in both. */
const deviceInfo = koffi.struct('device_info', {
  name: 'const char *',
  index: 'uint32_t',
  description: 'const char *',
  sample_spec: sampleSpec,
  channel_map: channelMap,
  owner_module: 'uint32_t',
  volume: koffi.struct('pa_cvolume', { channels: 'uint8_t', values: koffi.array('uint32_t', 32) }),
  mute: 'int',
  monitor: 'uint32_t',
});
const serverInfo = koffi.struct('pa_server_info', {
  user_name: 'const char *',
  host_name: 'const char *',
  server_version: 'const char *',
  server_name: 'const char *',
  sample_spec: sampleSpec,
  default_sink_name: 'const char *',
  default_source_name: 'const char *',
});

export interface ChannelMap {
  channels: number;
  map: Int32Array;
}

export interface DeviceInfo {
  name: string;
  description: string;
  channel_map: ChannelMap;
  /** Of a source: the sink that it records, else `NONE`. */
  monitor: number;
}

interface ServerInfo {
  default_sink_name: string | null;
  default_source_name: string | null;
}

/** The library's word for no index, and for a measure that it may choose. */
export const NONE = 0xff_ff_ff_ff;

export const contextState = { ready: 4, failed: 5, terminated: 6 };
/** From where the offset of a write counts: behind what was written, or from what is played. */
export const seekFrom = { written: 0, played: 2 };
export const operationState = { running: 0 };
export const streamState = { ready: 2, failed: 3, terminated: 4 };
export const contextFlags = { noAutospawn: 0x1 };
export const streamFlags = {
  startCorked: 0x1,
  dontMove: 0x200,
  earlyRequests: 0x4000,
};
export const subscriptions = { sinks: 0x1, sources: 0x2, server: 0x80 };
export const FLOAT_32 = 5;

/** Calls back with each device, and at last with none. */
const deviceCallback = koffi.pointer(
  koffi.proto('void device_info_cb(void *context, const void *info, int eol, void *userdata)'),
);
const serverCallback = koffi.pointer(
  koffi.proto('void server_info_cb(void *context, const void *info, void *userdata)'),
);
const changeCallback = koffi.pointer(
  koffi.proto('void change_cb(void *context, int event, uint32_t index, void *userdata)'),
);

/** What is registered lives as long as the thread. */
export const callback = {
  devices: (take: (device: DeviceInfo | null) => void): Pointer =>
    koffi.register(
      (_context: Pointer, info: Pointer, end: number) =>
        take(end === 0 ? koffi.decode(info, deviceInfo) : null),
      deviceCallback,
    ),
  server: (take: (server: ServerInfo) => void): Pointer =>
    koffi.register(
      (_context: Pointer, info: Pointer) => info && take(koffi.decode(info, serverInfo)),
      serverCallback,
    ),
  change: (take: () => void): Pointer => koffi.register(() => take(), changeCallback),
};

export interface BufferAttr {
  maxlength: number;
  tlength: number;
  prebuf: number;
  minreq: number;
  fragsize: number;
}

/** Where a stream is written and played, in bytes since its beginning. */
export interface TimingInfo {
  /** Nobody knows where it is written, since the last place was told by what is played. */
  write_index_corrupt: number;
  write_index: number;
  read_index: number;
}

export const readBufferAttr = (from: Pointer): BufferAttr => koffi.decode(from, bufferAttr);
export const readTimingInfo = (from: Pointer): TimingInfo => koffi.decode(from, timingInfo);

interface Calls {
  pa_mainloop_new(): Pointer;
  pa_mainloop_get_api(loop: Pointer): Pointer;
  /** The next poll waits so many microseconds at most. */
  pa_mainloop_prepare(loop: Pointer, longest: number): number;
  pa_mainloop_poll(loop: Pointer): number;
  pa_mainloop_dispatch(loop: Pointer): number;

  pa_context_new(api: Pointer, name: string): Pointer;
  pa_context_connect(context: Pointer, server: null, flags: number, spawn: null): number;
  pa_context_get_state(context: Pointer): number;
  pa_context_disconnect(context: Pointer): void;
  pa_context_unref(context: Pointer): void;
  pa_context_set_subscribe_callback(context: Pointer, callback: Pointer, userdata: null): void;
  pa_context_subscribe(context: Pointer, what: number, done: null, userdata: null): Pointer;
  pa_context_get_sink_info_list(context: Pointer, callback: Pointer, userdata: null): Pointer;
  pa_context_get_source_info_list(context: Pointer, callback: Pointer, userdata: null): Pointer;
  pa_context_get_server_info(context: Pointer, callback: Pointer, userdata: null): Pointer;
  pa_operation_get_state(operation: Pointer): number;
  pa_operation_unref(operation: Pointer): void;

  pa_stream_new(
    context: Pointer,
    name: string,
    format: { format: number; rate: number; channels: number },
    map: ChannelMap,
  ): Pointer;
  pa_stream_connect_playback(
    stream: Pointer,
    device: string,
    buffer: BufferAttr,
    flags: number,
    volume: null,
    together: null,
  ): number;
  pa_stream_get_state(stream: Pointer): number;
  pa_stream_writable_size(stream: Pointer): number;
  pa_stream_write(
    stream: Pointer,
    samples: Float32Array,
    bytes: number,
    free: null,
    offset: number,
    seek: number,
  ): number;
  pa_stream_cork(stream: Pointer, cork: number, done: null, userdata: null): Pointer;
  pa_stream_flush(stream: Pointer, done: null, userdata: null): Pointer;
  pa_stream_get_underflow_index(stream: Pointer): number;
  /** What the server has made of the buffer that it was asked for. */
  pa_stream_get_buffer_attr(stream: Pointer): Pointer;
  pa_stream_update_timing_info(stream: Pointer, done: null, userdata: null): Pointer;
  pa_stream_get_timing_info(stream: Pointer): Pointer;
  pa_stream_disconnect(stream: Pointer): number;
  pa_stream_unref(stream: Pointer): void;
}

export const pulse: Calls = {
  pa_mainloop_new: library.func('void *pa_mainloop_new()'),
  pa_mainloop_get_api: library.func('void *pa_mainloop_get_api(void *)'),
  pa_mainloop_prepare: library.func('int pa_mainloop_prepare(void *, int)'),
  pa_mainloop_poll: library.func('int pa_mainloop_poll(void *)'),
  pa_mainloop_dispatch: library.func('int pa_mainloop_dispatch(void *)'),

  pa_context_new: library.func('void *pa_context_new(void *, const char *)'),
  pa_context_connect: library.func('int pa_context_connect(void *, const char *, int, void *)'),
  pa_context_get_state: library.func('int pa_context_get_state(void *)'),
  pa_context_disconnect: library.func('void pa_context_disconnect(void *)'),
  pa_context_unref: library.func('void pa_context_unref(void *)'),
  pa_context_set_subscribe_callback: library.func(
    'void pa_context_set_subscribe_callback(void *, change_cb *, void *)',
  ),
  pa_context_subscribe: library.func('void *pa_context_subscribe(void *, int, void *, void *)'),
  pa_context_get_sink_info_list: library.func(
    'void *pa_context_get_sink_info_list(void *, device_info_cb *, void *)',
  ),
  pa_context_get_source_info_list: library.func(
    'void *pa_context_get_source_info_list(void *, device_info_cb *, void *)',
  ),
  pa_context_get_server_info: library.func(
    'void *pa_context_get_server_info(void *, server_info_cb *, void *)',
  ),
  pa_operation_get_state: library.func('int pa_operation_get_state(void *)'),
  pa_operation_unref: library.func('void pa_operation_unref(void *)'),

  pa_stream_new: library.func(
    'void *pa_stream_new(void *, const char *, pa_sample_spec *, pa_channel_map *)',
  ),
  pa_stream_connect_playback: library.func(
    'int pa_stream_connect_playback(void *, const char *, pa_buffer_attr *, int, void *, void *)',
  ),
  pa_stream_get_state: library.func('int pa_stream_get_state(void *)'),
  pa_stream_writable_size: library.func('size_t pa_stream_writable_size(void *)'),
  pa_stream_write: library.func(
    'int pa_stream_write(void *, const void *, size_t, void *, int64_t, int)',
  ),
  pa_stream_cork: library.func('void *pa_stream_cork(void *, int, void *, void *)'),
  pa_stream_flush: library.func('void *pa_stream_flush(void *, void *, void *)'),
  pa_stream_get_underflow_index: library.func('int64_t pa_stream_get_underflow_index(void *)'),
  pa_stream_get_buffer_attr: library.func('void *pa_stream_get_buffer_attr(void *)'),
  pa_stream_update_timing_info: library.func(
    'void *pa_stream_update_timing_info(void *, void *, void *)',
  ),
  pa_stream_get_timing_info: library.func('void *pa_stream_get_timing_info(void *)'),
  pa_stream_disconnect: library.func('int pa_stream_disconnect(void *)'),
  pa_stream_unref: library.func('void pa_stream_unref(void *)'),
};
