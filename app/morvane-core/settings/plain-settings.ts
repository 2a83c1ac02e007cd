import { ABOUT } from '../about';
import { always, check, choice, type Kind, number, onUnlessFalse, size, text } from './kinds';
import { LANGUAGE } from './language';
import { listOf, textOf } from './stored-values';

const FADE_SECONDS = [0, 3600] as const;
const VERSION: Kind<string> = { initial: ABOUT.version, read: (stored) => textOf(stored) };
const RECENT_PROJECTS: Kind<readonly string[]> = {
  initial: [],
  read: (stored) => listOf(stored, 10).map((path) => textOf(path)),
};

/**
 * Every setting that is one value. Its type, what it is at first, what is kept of a stored file and
 * what the settings window offers all come from here. What nothing acts on is kept for the settings
 * window.
 */
export const PLAIN_SETTINGS = {
  interface: {
    theme: always('dark'),
    accentColor: always('Tavolen Blue'),
    language: LANGUAGE,
    showMasterVolume: onUnlessFalse,
  },

  project: { defaultProjectFolder: text(''), recentProjects: RECENT_PROJECTS },

  /** What the operator is asked about before it is done. */
  confirmations: {
    deleteCue: onUnlessFalse,
    closeUnsavedProject: onUnlessFalse,
    stopAllRunningCues: onUnlessFalse,
  },

  recovery: { autoRecovery: onUnlessFalse, intervalMinutes: size(5, 1, 60) },
  systemProtection: { preventSystemSleep: onUnlessFalse },
  updates: { currentVersion: VERSION },

  playback: {
    defaultPlaybackMode: choice('play-once', [
      ['play-once', 'Play Once'],
      ['loop', 'Loop'],
      ['manual-stop', 'Manual Stop'],
    ]),
    autoContinue: check(false),
    stopPreviousCue: check(false),
    endOfCueAction: choice('stop', [
      ['stop', 'Stop'],
      ['stay-at-end', 'Stay at End'],
      ['rewind', 'Rewind to Start'],
    ]),
    loopPlaylist: check(false),
    preloadNextCue: check(true),
    defaultGroupMode: choice('all', [
      ['all', 'All'],
      ['playlist', 'Playlist'],
      ['random', 'Random'],
    ]),
    allowMultipleRunningCues: check(true),
    stopCuesOnProjectClose: check(true),
    stopCuesOnExit: check(true),
  },

  /** What new cues get. */
  cueDefaults: {
    /** Seconds; 0 is no fade. */
    fade: {
      fadeIn: number(0, ...FADE_SECONDS),
      fadeOut: number(0, ...FADE_SECONDS),
      stopFade: number(0.5, ...FADE_SECONDS),
    },
    /** An audio profile's id or "default", and a video output's name. */
    routing: { audioOutput: text('default', 120), videoOutput: text('Main Output', 120) },
  },

  performance: {
    cache: {
      waveformCache: check(true),
      videoCache: check(true),
      thumbnailCache: check(true),
      maxCacheSizeMb: size(1024, 128, 32768),
    },
    /** Read once, at the start. */
    graphics: { gpuAcceleration: check(true), hardwareDecoding: check(true) },
    processing: { backgroundProcessing: check(true) },
  },

  control: {
    osc: { enabled: check(true), receive: check(true), send: check(false) },
    timecode: {
      enabled: check(true),
      source: choice('Internal', [
        ['Internal', 'Internal Generator'],
        ['MTC', 'MTC Input'],
        ['LTC', 'LTC Input'],
      ]),
      frameRate: choice('30', [
        ['23.976', '23.976 fps'],
        ['24', '24 fps'],
        ['25', '25 fps'],
        ['29.97df', '29.97 DF'],
        ['29.97', '29.97 NDF'],
        ['30', '30 fps'],
        ['50', '50 fps'],
        ['59.94', '59.94 fps'],
        ['60', '60 fps'],
      ]),
      send: check(true),
    },
    remote: {
      enabled: check(false),
      mode: choice('Local Only', [
        ['Local Only', 'Local Only'],
        ['Read Only', 'Read Only'],
        ['Full Control', 'Full Control'],
      ]),
    },
    /** The master switch over everything that starts cues from outside. */
    externalTriggers: { enabled: check(true), armedOnly: always(false) },
  },

  advanced: {
    logging: { enableLogging: check(false) },
    diagnostics: {
      systemInformation: onUnlessFalse,
      audioDevices: onUnlessFalse,
      videoDevices: onUnlessFalse,
    },
    developer: { developerMode: check(false), debugMessages: check(false) },
    maintenance: { resetSettings: check(false), restoreDefaults: check(false) },
  },

  audio: {
    monitoring: { enableMasterVuMeter: check(true), showClippingIndicator: check(true) },
  },

  video: {
    renderingDevice: choice('automatic', [
      ['automatic', 'Automatic'],
      ['high', 'High Performance GPU'],
      ['power', 'Power Saving GPU'],
    ]),
    testPattern: {
      /** A pattern that is shown now isn't to appear again at the next start. */
      enabled: always(false),
      pattern: choice('Tavolen Grid', [
        ['Tavolen Grid', 'Tavolen Grid'],
        ['Tavolen Crosshair', 'Tavolen Crosshair'],
        ['Tavolen Color Bars', 'Tavolen Color Bars'],
        ['Tavolen Grayscale', 'Tavolen Grayscale'],
        ['Tavolen Black', 'Tavolen Black'],
        ['Tavolen White', 'Tavolen White'],
      ]),
    },
  },
};
