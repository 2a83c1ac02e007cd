import type { StreamStatus } from '../../../../bridge/requests/sound-stream';
import { createGate } from '../../../../morvane-core/gate';
import { createSignal } from '../../../../morvane-core/signal';
import { readCapture } from '../sinks/capture-switches';
import type { Endpoint } from '../sinks/output-devices';
import type { Order, Outcome, Report, StreamQuestion } from '../worker/messages';
import type { StreamState } from '../worker/stream-state';
import { createVoices, type Voices } from './held-voices';
import type { AudioHost, OutputPage } from './host';
import { type MixerThread, startMixerThread } from './mixer-thread';
import { createStream, type Stream } from './stream';
import { streamStatus } from './stream-status';
import { createTimecodeSessions, type TimecodeSessions } from './timecode-sessions';

/**
 * The machine's sound. All answer at once, from memory that they share with the mixer's thread; only
 * opening and starting the stream waits for the device, 2 s at most.
 */
export interface AudioEngine {
  readonly voices: Voices;
  readonly stream: Stream;
  readonly timecode: TimecodeSessions;
  status(): StreamStatus;
  /** Ends the stream with all its voices. */
  closeStream(): void;
  /** Empty while the devices aren't known yet. */
  endpoints(): readonly Endpoint[];
  /**
   * Resolves when the machine's devices can be listed. Where the hidden page plays, that is a moment
   * after the first window.
   */
  devicesKnown(): Promise<void>;
  onEndpointsChanged(listener: () => void): () => void;
  /** Null before the application has connected. */
  meters(): StreamState | null;
  /** Until then there are no devices, and nothing can be loaded. */
  connect(host: AudioHost): void;
  /** Ends the mixer's thread and the page. The application calls it last; nothing plays afterwards. */
  end(): Promise<void>;
}

/**
 * How soon a sound page that has died is started again, or a mixer thread that has lived no longer
 * than this. They may die at once each time.
 */
const PAUSE_MS = 500;

/** `threads` is the folder of the built threads. */
export function createAudioEngine(threads: string): AudioEngine {
  let host: AudioHost | null = null;
  let thread: MixerThread | null = null;
  let page: OutputPage | null = null;
  let endpoints: readonly Endpoint[] = [];
  let notReady = 'The audio output is not ready yet.';
  const endpointsChanged = createSignal();
  const devicesKnown = createGate();

  const ask = (question: StreamQuestion): Outcome =>
    thread?.ask(question) ?? { ok: false, error: notReady, endpoint: null };
  const send = (order: Order) => thread?.send(order);
  const voices = createVoices({
    call: (...mixer) => send({ mixer }),
    unavailable: () => (thread ? null : notReady),
  });
  const stream = createStream({ ask, send });
  const timecode = createTimecodeSessions({ ask, send });

  function startThread(connected: AudioHost): void {
    const startedAt = performance.now();
    thread = startMixerThread(threads, {
      capture: readCapture(connected.args, process.cwd()),
      throughPage: connected.throughPage,
      onReport,
      onDied(error) {
        thread = null;
        notReady = error;
        voices.forget();
        stream.lost(error);
        timecode.lost(error);
        page?.close();
        // The next cue may follow at once, and is refused while there is no mixer.
        const pause = performance.now() - startedAt > PAUSE_MS ? 0 : PAUSE_MS;
        setTimeout(() => host && startThread(connected), pause).unref();
      },
    });
  }

  function onReport(report: Exclude<Report, { answer: number }>): void {
    if ('endpoints' in report) {
      endpoints = report.endpoints;
      endpointsChanged.emit();
    } else if ('devicesKnown' in report) {
      devicesKnown.open();
    } else if ('lost' in report) {
      stream.silenced(report.lost);
      endpointsChanged.emit();
    } else if ('restored' in report) {
      stream.restored(report.restored);
      endpointsChanged.emit();
    } else if ('serverBack' in report) {
      host?.onServerBack();
    } else if ('pageLost' in report) {
      page?.close();
    } else {
      openPage(report.openPage);
    }
  }

  async function openPage(admission: { address: string; protocols: string[] }): Promise<void> {
    const by = thread;
    let opened: OutputPage | null = null;
    try {
      opened =
        (await host?.openOutputPage(`() => { window.mixer = ${JSON.stringify(admission)}; }`)) ??
        null;
      page = opened;
      await opened?.closed;
    } catch (error) {
      console.warn('The page that plays sound could not be opened:', error);
    }
    // The next mixer may have its own by now.
    if (page === opened) page = null;
    setTimeout(() => by === thread && send({ page: 'gone' }), PAUSE_MS).unref();
  }

  function meters(): StreamState | null {
    thread?.hear();
    return thread?.state ?? null;
  }

  return {
    voices,
    stream,
    timecode,
    status() {
      const now = meters();
      return streamStatus(stream.view, now);
    },
    closeStream() {
      voices.removeAll();
      stream.close();
    },
    endpoints() {
      thread?.hear();
      return endpoints;
    },
    devicesKnown: () => devicesKnown.opened,
    onEndpointsChanged: endpointsChanged.on,
    meters,
    connect(connecting) {
      if (host) return;
      host = connecting;
      startThread(connecting);
    },
    async end() {
      host = null;
      const ending = thread;
      thread = null;
      ending?.end();
      await page?.close();
    },
  };
}
