/**
 * Everything that a page can ask of the main process and hear from it. The page's `PageBridge`
 * and the typed handlers of the main process are both made from these tables; each family of
 * requests stands with its records in a file of its own.
 */
import { asioRequests, asioVoiceRequests } from './requests/asio';
import { audioAuthorityRequests } from './requests/audio-authority';
import { audioDeviceRequests, type NativeAudioCatalog } from './requests/audio-devices';
import {
  diagnosticsRequests,
  installationRequests,
  watchdogRequests,
} from './requests/diagnostics';
import { ltcRequests } from './requests/ltc';
import { mediaRequests, preparationRequests, type WaveformProgress } from './requests/media';
import { type MidiMessage, midiRequests, mtcRequests } from './requests/midi';
import { networkRequests, type OscCommand } from './requests/network';
import { languageRequests, type SettingsUpdate, settingsRequests } from './requests/settings';
import { packageRequests, projectRequests, showFileRequests } from './requests/shows';
import { streamRequests } from './requests/sound-stream';
import {
  type VideoOutputEvents,
  type VideoReports,
  type VideoWaiting,
  videoReports,
  videoRequests,
} from './requests/video';
import { voiceRequests } from './requests/voices';
import {
  type CloseRequest,
  type SettingsTarget,
  type StartupCommand,
  windowRequests,
} from './requests/windows';

export type { Failure, Result } from './request';
export type { SettingsTarget, StartupCommand } from './requests/windows';

export const requests = {
  ...showFileRequests,
  ...packageRequests,
  ...projectRequests,
  ...windowRequests,
  ...languageRequests,
  ...settingsRequests,
  ...diagnosticsRequests,
  ...watchdogRequests,
  ...installationRequests,
  ...mediaRequests,
  ...preparationRequests,
  ...networkRequests,
  ...midiRequests,
  ...mtcRequests,
  ...ltcRequests,
  ...audioDeviceRequests,
  ...streamRequests,
  ...voiceRequests,
  ...asioRequests,
  ...asioVoiceRequests,
  ...audioAuthorityRequests,
  ...videoRequests,
};

interface Subscription<Event extends string, Payload> {
  event: Event;
  /**
   * `newest`: subscribing ends the subscription before it, so that a page that starts twice hears
   * each event once.
   */
  listeners: 'newest' | 'all';
  /** Never set: it only carries the payload's type. */
  payload?: Payload;
}

function subscription<Payload>() {
  return <const Event extends string>(
    event: Event,
    listeners: 'newest' | 'all' = 'newest',
  ): Subscription<Event, Payload> => ({ event, listeners });
}

export const subscriptions = {
  onStartupCommand: subscription<StartupCommand>()('startup-command'),
  onAppCloseRequest: subscription<CloseRequest>()('app-close-request'),
  onSettingsOpenTab: subscription<SettingsTarget>()('settings-open-tab'),
  /** The tab id of the same navigation, right after `settings-open-tab`. */
  onMenuAction: subscription<string>()('menu-action'),
  onSettingsUpdated: subscription<SettingsUpdate>()('settings-updated'),
  onLocaleChanged: subscription<string>()('i18n:locale-changed'),
  /** The commands that arrived together, in their order. */
  onNetworkOscCommand: subscription<readonly OscCommand[]>()('network-osc-command'),
  /** All that keeps network profiles from their work now, as the operator reads it. */
  onNetworkProblems: subscription<readonly string[]>()('network-problems'),
  onVideoOutputEnded: subscription<VideoReports['video-output-ended']>()('video-output-ended'),
  onVideoOutputError: subscription<VideoReports['video-output-error']>()('video-output-error'),
  onVideoOutputStatus: subscription<VideoReports['video-output-status']>()('video-output-status'),
  onVideoOutputWaiting: subscription<VideoWaiting>()('video-output-waiting'),
  onMidiMessage: subscription<MidiMessage>()('midi:message', 'all'),
  onNativeWaveformProgress: subscription<WaveformProgress>()(
    'morvane-media:native-waveform-progress',
    'all',
  ),
  onNativeAudioDeviceCatalogChanged: subscription<NativeAudioCatalog & { changed: true }>()(
    'morvane-audio:native-device-catalog-changed',
    'all',
  ),
};

export type Requests = typeof requests;
type RequestOf<C extends Channel> = Extract<Requests[keyof Requests], { channel: C }>;

export type Channel = Requests[keyof Requests]['channel'];
type ArgumentsOf<C extends Channel> = ReturnType<RequestOf<C>['complete']>;
export type ReplyOf<C extends Channel> = ReturnType<RequestOf<C>['failed']>;

export type PageKind = 'start' | 'workspace' | 'settings' | 'output';

/** One load of one page: a page that loads anew is another one. */
export interface PageLoad {
  readonly id: number;
  readonly kind: PageKind;
}

/** The main process answers each channel with exactly one of these. */
export type Handlers = {
  [C in Channel]: (from: PageLoad, ...args: ArgumentsOf<C>) => ReplyOf<C> | Promise<ReplyOf<C>>;
} & {
  /** The reports of video outputs, which get no answer. */
  [R in keyof VideoReports]: (from: PageLoad, report: VideoReports[R]) => void;
};

export type Subscriptions = typeof subscriptions;

/** The events that the main process pushes to pages, by channel. */
export type Events = {
  [Name in keyof Subscriptions as Subscriptions[Name]['event']]: NonNullable<
    Subscriptions[Name]['payload']
  >;
} & VideoOutputEvents;

const requestsByChannel = new Map<string, { failed: (error: string) => unknown }>(
  Object.values(requests).map((request) => [request.channel, request]),
);
const reports = new Set<string>(videoReports);

/** What a page gets in place of a reply that nobody could give. */
export function failedReply(channel: string, why: unknown): unknown {
  const error = why instanceof Error ? why.message : String(why);
  const request = requestsByChannel.get(channel);
  return request ? request.failed(error) : { ok: false, error };
}

/** The pages of video outputs can only report; all others have the whole table. */
export function mayAsk(kind: PageKind, channel: string): channel is keyof Handlers {
  return kind === 'output' ? reports.has(channel) : requestsByChannel.has(channel);
}
