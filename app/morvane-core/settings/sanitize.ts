import type { AnyRecord } from '../../bridge/request';
import { normalizeMidiAssignment } from '../control/shortcuts';
import { defaultSettings } from './defaults';
import { SETTINGS_VERSION, type SettingsDocument } from './document';
import { languageOf } from './language';
import { mergeSettings } from './merge';
import { sanitizeNetworkProfiles } from './network-profiles';
import {
  sanitizeAdvanced,
  sanitizeAudio,
  sanitizeControl,
  sanitizeCueDefaults,
  sanitizePerformance,
  sanitizePlayback,
  sanitizeShortcuts,
  sanitizeVideo,
} from './sanitize-sections';
import { listOf, recordOf, sizeOf, textOf } from './stored-values';

/**
 * Makes a whole document of whatever was stored: gaps get their defaults, and so does what the
 * operator could not have set. Running it again on its own result changes nothing.
 */
export function sanitize(settings: unknown, defaultProjectFolder?: string): SettingsDocument {
  const stored = mergeSettings(defaultSettings(defaultProjectFolder), withMidiRecords(settings));
  const { confirmations, interface: looks, project, recovery, updates } = stored;
  return {
    schemaVersion: SETTINGS_VERSION,
    startup: stored.startup,
    interface: {
      ...looks,
      theme: 'dark',
      accentColor: 'Tavolen Blue',
      language: languageOf(looks.language),
      showMasterVolume: looks.showMasterVolume !== false,
    },
    project: {
      ...project,
      defaultProjectFolder: textOf(project.defaultProjectFolder),
      recentProjects: listOf(project.recentProjects, 10).map((path) => textOf(path)),
    },
    confirmations: {
      ...confirmations,
      deleteCue: confirmations.deleteCue !== false,
      closeUnsavedProject: confirmations.closeUnsavedProject !== false,
      stopAllRunningCues: confirmations.stopAllRunningCues !== false,
    },
    recovery: {
      ...recovery,
      autoRecovery: recovery.autoRecovery !== false,
      intervalMinutes: sizeOf(recovery.intervalMinutes, 5, 1, 60),
    },
    systemProtection: {
      ...stored.systemProtection,
      preventSystemSleep: stored.systemProtection.preventSystemSleep !== false,
    },
    updates: { ...updates, currentVersion: textOf(updates.currentVersion) },
    playback: sanitizePlayback(stored.playback),
    shortcuts: sanitizeShortcuts(stored.shortcuts),
    cueDefaults: sanitizeCueDefaults(stored.cueDefaults),
    performance: sanitizePerformance(stored.performance),
    network: { profiles: sanitizeNetworkProfiles(stored.network.profiles) },
    control: sanitizeControl(stored.control),
    advanced: sanitizeAdvanced(stored.advanced),
    audio: sanitizeAudio(stored.audio),
    video: sanitizeVideo(stored.video),
  };
}

/** Older settings hold MIDI shortcuts as texts, which are dropped when they are laid over records. */
function withMidiRecords(settings: unknown): AnyRecord {
  const stored = recordOf(settings);
  const shortcuts = recordOf(stored.shortcuts);
  const midi = Object.entries(recordOf(shortcuts.midi)).map(([action, assignment]) => [
    action,
    typeof assignment === 'string' ? normalizeMidiAssignment(assignment) : assignment,
  ]);
  return { ...stored, shortcuts: { ...shortcuts, midi: Object.fromEntries(midi) } };
}
