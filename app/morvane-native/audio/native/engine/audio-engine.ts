import { createGate } from '../../../../morvane-core/gate';
import { createSignal } from '../../../../morvane-core/signal';
import type { AudioHost, OutputPage } from '../modules/host';
import { readCapture } from '../sinks/capture-switches';
import type { Endpoint } from '../sinks/output-devices';
import type { Order, Outcome, Report, StreamQuestion } from '../worker/messages';
import type { StreamState } from '../worker/stream-state';
import { type MixerThread, startMixerThread } from './mixer-thread';
import { createStream, type Stream } from './stream';
import { createTimecodeSessions, type TimecodeSessions } from './timecode-sessions';
import { createVoices, type Voices } from './voices';

/** The machine's sound, as both modules see it. */
export interface AudioEngine {
  readonly voices: Voices;
  readonly stream: Stream;
  readonly timecode: TimecodeSessions;
  /** Empty while the devices aren't known yet. */
  endpoints(): readonly Endpoint[];
  devicesKnown(): Promise<void>;
  onEndpointsChanged(listener: () => void): () => void;
  /** Null before the application has connected. */
  meters(): StreamState | null;
  connect(host: AudioHost): void;
  end(): Promise<void>;
}

/**
 * How soon a mixer thread or sound page that has died is started again. It may die at once each
 * time.
 */
const PAUSE_MS = 500;

const SHARED = Symbol.for('tavolen.audio-engine');
type Shared = { [SHARED]?: AudioEngine };

/**
 * The one engine of this process. Each module is bundled by itself, so they find it in the global
 * scope.
 */
export function audioEngine(): AudioEngine {
  const shared = globalThis as Shared;
  shared[SHARED] ??= createAudioEngine();
  return shared[SHARED];
}

function createAudioEngine(): AudioEngine {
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
  const stream = createStream({ ask, send, onTaken: voices.removeAll });
  const timecode = createTimecodeSessions({ ask, send });

  function startThread(connected: AudioHost): void {
    thread = startMixerThread({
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
        setTimeout(() => host && startThread(connected), PAUSE_MS).unref();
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
      stream.restored();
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
    try {
      page =
        (await host?.openOutputPage(`() => { window.mixer = ${JSON.stringify(admission)}; }`)) ??
        null;
      await page?.closed;
    } catch (error) {
      console.warn('The page that plays sound could not be opened:', error);
    }
    page = null;
    setTimeout(() => by === thread && send({ page: 'gone' }), PAUSE_MS).unref();
  }

  return {
    voices,
    stream,
    timecode,
    endpoints() {
      thread?.hear();
      return endpoints;
    },
    devicesKnown: () => devicesKnown.opened,
    onEndpointsChanged: endpointsChanged.on,
    meters() {
      thread?.hear();
      return thread?.state ?? null;
    },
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
