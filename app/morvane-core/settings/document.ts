import type { ShortcutAssignments } from '../control/shortcuts';
import type { Language } from './language';
import type {
  AudioEngine,
  AudioProfile,
  MidiProfile,
  NetworkProfile,
  VideoOutputProfile,
} from './profiles';

export const SETTINGS_VERSION = 2;

/** Everything that the operator has set. What nothing acts on is kept for the settings window. */
export interface SettingsDocument {
  schemaVersion: number;
  /** Kept as it is; nothing reads it. */
  startup: Record<string, unknown>;

  interface: {
    theme: 'dark';
    accentColor: 'Tavolen Blue';
    language: Language;
    showMasterVolume: boolean;
  };

  project: {
    defaultProjectFolder: string;
    recentProjects: string[];
  };

  /** What the operator is asked about before it is done. */
  confirmations: {
    deleteCue: boolean;
    closeUnsavedProject: boolean;
    stopAllRunningCues: boolean;
  };

  recovery: { autoRecovery: boolean; intervalMinutes: number };
  systemProtection: { preventSystemSleep: boolean };
  updates: { currentVersion: string };

  playback: {
    defaultPlaybackMode: 'play-once' | 'loop' | 'manual-stop';
    autoContinue: boolean;
    stopPreviousCue: boolean;
    endOfCueAction: 'stop' | 'stay-at-end' | 'rewind';
    loopPlaylist: boolean;
    preloadNextCue: boolean;
    defaultGroupMode: 'all' | 'playlist' | 'random';
    allowMultipleRunningCues: boolean;
    stopCuesOnProjectClose: boolean;
    stopCuesOnExit: boolean;
  };

  shortcuts: ShortcutAssignments;

  /** What new cues get. */
  cueDefaults: {
    /** Seconds; 0 is no fade. */
    fade: { fadeIn: number; fadeOut: number; stopFade: number };
    /** An audio profile's id or "default", and a video output's name. */
    routing: { audioOutput: string; videoOutput: string };
  };

  performance: {
    cache: {
      waveformCache: boolean;
      videoCache: boolean;
      thumbnailCache: boolean;
      maxCacheSizeMb: number;
    };
    /** Read once, at the start. */
    graphics: { gpuAcceleration: boolean; hardwareDecoding: boolean };
    processing: { backgroundProcessing: boolean };
  };

  network: { profiles: NetworkProfile[] };

  control: {
    osc: { enabled: boolean; receive: boolean; send: boolean };
    midi: MidiControl;
    timecode: {
      enabled: boolean;
      source: 'Internal' | 'MTC' | 'LTC';
      frameRate: '23.976' | '24' | '25' | '29.97df' | '29.97' | '30' | '50' | '59.94' | '60';
      send: boolean;
    };
    remote: { enabled: boolean; mode: 'Local Only' | 'Read Only' | 'Full Control' };
    /** The master switch over everything that starts cues from outside. */
    externalTriggers: { enabled: boolean; armedOnly: false };
  };

  advanced: {
    logging: { enableLogging: boolean };
    diagnostics: { systemInformation: boolean; audioDevices: boolean; videoDevices: boolean };
    developer: { developerMode: boolean; debugMessages: boolean };
    maintenance: { resetSettings: boolean; restoreDefaults: boolean };
  };

  audio: {
    engine: AudioEngine;
    /** Comes with the show; 0 until one has set it. */
    masterDb?: number;
    outputProfiles: AudioProfile[];
    inputProfiles: AudioProfile[];
    monitoring: { enableMasterVuMeter: boolean; showClippingIndicator: boolean };
  };

  video: {
    outputProfiles: VideoOutputProfile[];
    renderingDevice: 'automatic' | 'high' | 'power';
    /** Stored as off, whatever is shown. */
    testPattern: { enabled: boolean; pattern: TestPattern };
  };
}

/** Profiles where there are any, else the single input and output of older documents. */
export interface MidiControl {
  profiles?: MidiProfile[];
  activeProfileId?: string;
  enabled?: boolean;
  input?: string;
  output?: string;
}

export type TestPattern =
  | 'Tavolen Grid'
  | 'Tavolen Crosshair'
  | 'Tavolen Color Bars'
  | 'Tavolen Grayscale'
  | 'Tavolen Black'
  | 'Tavolen White';

/** What stands at a dotted path of the settings, like "audio.masterDb". */
export type SettingAt<Path extends string, Section = SettingsDocument> = Path extends keyof Section
  ? Section[Path]
  : Path extends `${infer Key extends keyof Section & string}.${infer Rest}`
    ? SettingAt<Rest, Section[Key]>
    : never;
