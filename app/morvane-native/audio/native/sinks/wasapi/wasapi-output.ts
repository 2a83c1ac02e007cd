import type { Clock } from '../../../../../morvane-core/clock';
import { Refusal } from '../../../../../win32/library';
import { createMixAhead } from '../mix-ahead';
import type { Endpoint, Sink, SoundSource } from '../output-devices';
import { windows } from './library';
import { audioClient, audioRenderClient } from './objects';
import { closeStream, openStream, whyLost } from './open-stream';

/** While sound plays, this thread waits for the device so long at most before it takes orders again. */
const TURN_MS = 2;

interface WasapiOutputNeeds {
  clock: Pick<Clock, 'now'>;
  endpoint: Endpoint;
  source: SoundSource;
}

/** One device, played with its own channels by this very thread. Throws a text for the operator. */
export function openWasapiOutput({ clock, endpoint, source }: WasapiOutputNeeds): Sink {
  const stream = openStream(endpoint);
  const { client, buffer, channels } = stream;
  let isRunning = false;
  /** The device gets its first sound before it begins to play, or it would begin with a gap. */
  let isPlaying = false;
  let cancelNext = () => {};

  const ahead = createMixAhead({
    clock,
    source,
    channels,
    write(block) {
      const frames = block.length / channels;
      const place = audioRenderClient.GetBuffer(buffer, frames);
      windows.RtlMoveMemory(place, block, block.byteLength);
      audioRenderClient.ReleaseBuffer(buffer, frames, 0);
    },
  });

  function work(): void {
    try {
      if (isPlaying) windows.WaitForSingleObject(stream.tookSome, TURN_MS);
      fill();
      workSoon();
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      source.lost(whyLost(endpoint));
    }
  }
  /** Orders are taken in between. */
  function workSoon(): void {
    const next = setImmediate(work);
    cancelNext = () => clearImmediate(next);
  }

  function fill(): void {
    const held = audioClient.GetCurrentPadding(client);
    ahead.fill(Math.min(ahead.lead, stream.size) - held, isPlaying && held === 0);
    if (!isPlaying) audioClient.Start(client);
    isPlaying = true;
  }

  function stop(): void {
    if (!isRunning) return;
    isRunning = false;
    isPlaying = false;
    cancelNext();
    windows.timeEndPeriod(1);
    try {
      audioClient.Stop(client);
      audioClient.Reset(client);
    } catch {
      // The device has gone.
    }
  }

  return {
    get lead() {
      return ahead.lead;
    },
    get gaps() {
      return ahead.gaps;
    },
    async start() {
      isRunning = true;
      windows.timeBeginPeriod(1);
      ahead.begin();
      workSoon();
    },
    stop,
    close() {
      stop();
      closeStream(stream);
    },
  };
}
