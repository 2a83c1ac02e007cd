/*
 * Answers the diagnostics requests of pages, and gathers for each the stored settings, the
 * displays, the adapters and the state of the engines. The export packs the same records that the
 * single requests give, along with the settings and what the page sent. The only state kept here
 * is the last start-up latency that a page reported.
 */
import { mkdir } from 'node:fs/promises';
import { arch, cpus, release, totalmem, type } from 'node:os';
import type { Handlers } from '../../bridge/operations';
import type { diagnosticsRequests, StartupLatency } from '../../bridge/requests/diagnostics';
import type { SettingsUpdate } from '../../bridge/requests/settings';
import type { Clock } from '../../morvane-core/clock';
import { openOutside } from '../../platform/open-outside';
import type { Desktop } from '../../platform/platform';
import type { NetworkControl } from '../network-control/network-control';
import type { SettingsManager } from '../settings/settings-manager';
import type { WatchdogLog } from '../watchdog-log';
import { type ExportNeeds, exportDiagnostics } from './export';
import {
  audioRecord,
  displayRecords,
  type EngineReport,
  normalizePlaybackStartupLatency,
  systemRecord,
  videoRecord,
} from './records';

interface DiagnosticsNeeds {
  clock: Clock;
  dialogs: ExportNeeds['dialogs'];
  documentsFolder: ExportNeeds['documentsFolder'];
  settings: SettingsManager;
  desktop: Pick<Desktop, 'displays'>;
  networkControl: Pick<NetworkControl, 'adapters'>;
  watchdogLog: Pick<WatchdogLog, 'getWatchdogLogDir'>;
  /**
   * Asked anew for each audio record, so it tells the state of that moment.
   */
  reportOnEngines(): EngineReport;
  tellWorkspace(update: SettingsUpdate): void;
}

/** What helps when something goes wrong: the log, what is known of the machine, and all in one file. */
export function createDiagnosticsRequests(
  needs: DiagnosticsNeeds,
): Pick<Handlers, keyof typeof diagnosticsRequests> {
  const { clock, dialogs, documentsFolder, settings, watchdogLog } = needs;
  // Held in memory only, so it is null again after a restart.
  let latency: StartupLatency | null = null;

  const stored = async () => (await settings.load()).settings;
  // A desktop that can't list its displays leaves the list empty, and the rest of the record is
  // still given.
  const displays = async () => displayRecords(await needs.desktop.displays().catch(() => []));
  // `cpus()` can be empty, and the model is then undefined.
  const machine = () => ({
    system: type(),
    release: release(),
    architecture: arch(),
    cpu: cpus()[0]?.model,
    memoryBytes: totalmem(),
  });

  const systemInformation = async () =>
    systemRecord(await stored(), machine(), await displays(), needs.networkControl.adapters());
  const audioDiagnostics = async () =>
    audioRecord(await stored(), needs.reportOnEngines(), latency);
  const videoDiagnostics = async () => videoRecord(await stored(), await displays());

  return {
    async setAdvancedLogging({ kind }, enableLogging) {
      // Names only the one setting that changes. When saving fails, the page gets that answer and
      // the workspace is told nothing.
      const saved = await settings.save({ advanced: { logging: { enableLogging } } });
      if (!saved.ok) return saved;
      // Copies the top level only; what lies deeper is still shared with the saved settings.
      const reply = { ...saved, settings: { ...saved.settings } };
      const source = 'advanced-set-logging';
      // `savedBy` is the kind of the page that asked, so the workspace can tell whose change this
      // was.
      needs.tellWorkspace({ settings: reply.settings, source, savedBy: kind });
      return reply;
    },

    async openLogFolder() {
      const folder = watchdogLog.getWatchdogLogDir();
      // The folder may not exist yet, and one that does is no error with `recursive`.
      await mkdir(folder, { recursive: true });
      await openOutside(folder);
      return { ok: true, path: folder };
    },

    getSystemDeviceInformation: async () => ({ ok: true, info: await systemInformation() }),
    getAudioDiagnostics: async () => ({ ok: true, diagnostics: await audioDiagnostics() }),
    getVideoDiagnostics: async () => ({ ok: true, diagnostics: await videoDiagnostics() }),

    reportPlaybackStartupLatency(_from, reported) {
      const measurement = normalizePlaybackStartupLatency(reported, clock.date());
      // A refused report leaves the measurement before it in place.
      if (!measurement) return { ok: false, error: 'Invalid playback startup latency.' };
      latency = measurement;
      return { ok: true, measurement };
    },

    // All records are gathered before the save dialog opens. They tell how things stood at the
    // request, however long the operator takes to choose, and if one of them fails, no dialog
    // appears.
    exportDiagnostics: async (from, snapshot) =>
      exportDiagnostics(
        from,
        {
          dialogs,
          documentsFolder,
          date: clock.date,
          logFolder: watchdogLog.getWatchdogLogDir(),
        },
        {
          'system-and-device-information.json': await systemInformation(),
          'audio-diagnostics.json': await audioDiagnostics(),
          'video-diagnostics.json': await videoDiagnostics(),
          'settings.json': await stored(),
          'renderer-snapshot.json': snapshot,
        },
      ),
  };
}
