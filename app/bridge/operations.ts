/**
 * Everything that a page can ask of the main process and hear from it. The page's `PageBridge`
 * and the typed handlers of the main process are both made from these tables; each family of
 * requests stands with its records in a file of its own.
 */
import type { OpensFileDialog } from './request';
import { asioRequests } from './requests/asio';
import { audioAuthorityRequests } from './requests/audio-authority';
import { audioDeviceRequests, type NativeAudioCatalog } from './requests/audio-devices';
import { consoleRequests } from './requests/console';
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
  ...audioAuthorityRequests,
  ...videoRequests,
  ...consoleRequests,
};

interface Subscription<Event extends string, Payload> {
  event: Event;
  /**
   * `newest`: subscribing ends the subscription before it, so that a page that starts twice hears
   * each event once.
   */
  listeners: 'newest' | 'all';
  /** Listeners get an empty record when the event brings nothing. */
  alwaysARecord: boolean;
  /** Never set: it only carries the payload's type. */
  payload?: Payload;
}

type HowHeard = Pick<Subscription<string, unknown>, 'listeners' | 'alwaysARecord'>;
const recordsForAll: HowHeard = { listeners: 'all', alwaysARecord: true };

function subscription<Payload>() {
  return <const Event extends string>(
    event: Event,
    { listeners = 'newest', alwaysARecord = false }: Partial<HowHeard> = {},
  ): Subscription<Event, Payload> => ({ event, listeners, alwaysARecord });
}

export const subscriptions = {
  onStartupCommand: subscription<StartupCommand>()('startup-command'),
  onAppCloseRequest: subscription<CloseRequest>()('app-close-request', { alwaysARecord: true }),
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
  onMidiMessage: subscription<MidiMessage>()('midi:message', recordsForAll),
  onNativeWaveformProgress: subscription<WaveformProgress>()(
    'morvane-media:native-waveform-progress',
    recordsForAll,
  ),
  onNativeAudioDeviceCatalogChanged: subscription<NativeAudioCatalog & { changed: true }>()(
    'morvane-audio:native-device-catalog-changed',
    recordsForAll,
  ),
};

export type Requests = typeof requests;
type RequestName = keyof Requests;
export type ReplyOf<Name extends RequestName> = ReturnType<Requests[Name]['failed']>;

export type PageKind = 'start' | 'workspace' | 'settings' | 'output';

/** One load of one page: a page that loads anew is another one. */
export interface PageLoad {
  readonly id: number;
  readonly kind: PageKind;
}

/** A page with its request, whose row says that it opens a file dialog. These open for no other. */
export interface DialogPage extends PageLoad {
  readonly request: keyof Requests;
}

/** The main process answers each request with exactly one of these, by the name that pages call. */
export type Handlers = {
  // Under another name for these keys, "find references" would not lead from a call to its answer.
  [Name in keyof Requests]: (
    from: Requests[Name] extends OpensFileDialog ? DialogPage : PageLoad,
    ...args: ReturnType<Requests[Name]['complete']>
  ) => ReplyOf<Name> | Promise<ReplyOf<Name>>;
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

const names = new Map<string, RequestName>(
  (Object.keys(requests) as RequestName[]).map((name) => [requests[name].channel, name]),
);
const reports: ReadonlySet<string> = new Set(videoReports);
const isReport = (channel: string): channel is keyof VideoReports => reports.has(channel);

/** What a page gets in place of a reply that nobody could give. */
export function failedReply(channel: string, why: unknown): unknown {
  const error = why instanceof Error ? why.message : String(why);
  const name = names.get(channel);
  return name ? requests[name].failed(error) : { ok: false, error };
}

/**
 * Who answers what a page sent. The pages of video outputs can only report; all others have the whole
 * table.
 */
export function handlerName(kind: PageKind, channel: string): keyof Handlers | undefined {
  if (kind === 'output') return isReport(channel) ? channel : undefined;
  return names.get(channel);
}

/** The page as whoever answers it is given it. */
export function askingPage(page: PageLoad, channel: string): PageLoad | DialogPage {
  const request = names.get(channel);
  return request && 'fileDialog' in requests[request] ? { ...page, request } : page;
}
