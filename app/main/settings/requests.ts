import type { Handlers } from '../../bridge/operations';
import type { AnyRecord } from '../../bridge/request';
import type { SettingsUpdate } from '../../bridge/requests/settings';
import type { Clock } from '../../morvane-core/clock';
import type { DeepReadonly } from '../../morvane-core/deep-readonly';
import { errorText } from '../../morvane-core/error-text';
import type { SettingsDocument } from '../../morvane-core/settings/document';
import { mergeSettings } from '../../morvane-core/settings/merge';
import { sanitize } from '../../morvane-core/settings/sanitize';
import type { NetworkControl } from '../network-control/network-control';
import type { SleepProtection } from '../sleep-protection';
import type { SettingsManager } from './settings-manager';

const LONGEST_WAIT_MS = 2000;

interface SettingsRequestsNeeds {
  clock: Clock;
  settings: SettingsManager;
  networkControl: Pick<NetworkControl, 'apply'>;
  sleepProtection: SleepProtection;
  hasWorkspace(): boolean;
  sendToPages(update: SettingsUpdate): void;
}

type SettingsChannel = 'loadSettings' | 'saveSettings' | 'restoreDefaultSettings';

/** What pages ask of the settings, and what follows for the rest of the application. */
export function createSettingsRequests({
  clock,
  settings,
  networkControl,
  sleepProtection,
  hasWorkspace,
  sendToPages,
}: SettingsRequestsNeeds): Pick<Handlers, SettingsChannel> {
  /** The devices of the open show, while the file can't take them. */
  let unstored: AnyRecord | null = null;

  /** The settings that apply: those of the file, with what it couldn't take. */
  async function load() {
    const loaded = await settings.load();
    const stored = loaded.settings;
    const applied = unstored ? sanitize(mergeSettings(stored, unstored)) : stored;
    return { ...loaded, settings: { ...applied } };
  }

  /**
   * Has the network follow the settings. Waits only so long: a single connection that stays open
   * can hold that up.
   */
  async function applyNetwork(settings: DeepReadonly<SettingsDocument>): Promise<void> {
    let stopWaiting = () => {};
    try {
      await Promise.race([
        networkControl.apply(settings.network, settings.control),
        new Promise((_, reject) => {
          const late = new Error('still under way after 2 seconds');
          stopWaiting = clock.after(LONGEST_WAIT_MS, () => reject(late));
        }),
      ]);
    } catch (error) {
      console.warn('[Tavolen] network control did not take the settings:', errorText(error));
    }
    stopWaiting();
  }

  /**
   * Tells all pages what was stored, and lets the rest of the application follow. The pages hear of
   * it before the network is waited for, so that they get the news of several saves in order.
   */
  async function follow(
    saved: Awaited<ReturnType<SettingsManager['save']>>,
    source: SettingsUpdate['source'],
    savedBy: SettingsUpdate['savedBy'],
  ) {
    if (!saved.ok) return saved;
    unstored = null;
    const reply = { ...saved, settings: { ...saved.settings } };
    // Restoring the defaults leaves the protection from sleep as it is.
    if (source === 'settings-save') {
      sleepProtection.applySystemSleepProtection(
        saved.settings.systemProtection.preventSystemSleep,
      );
    }
    sendToPages({ settings: reply.settings, source, savedBy });
    // The defaults take the devices away, which the open show may keep. The workspace answers them by
    // saving those that it has by then, and until that comes no input closes.
    const isForWorkspace = source === 'advanced-restore-defaults' && hasWorkspace();
    if (!isForWorkspace) await applyNetwork(saved.settings);
    return reply;
  }

  return {
    async loadSettings() {
      const loaded = await load();
      await applyNetwork(loaded.settings);
      return loaded;
    },
    async saveSettings({ kind }, document) {
      // Whatever is stored next brings the devices of the open show with it. Without them, the
      // workspace would lose them as soon as it hears what was stored.
      const saved = await settings.save(unstored ? mergeSettings(unstored, document) : document);
      if (!saved.ok && kind === 'workspace') {
        // The workspace goes by what it saves already, and devices have to reach it there.
        unstored = document;
        await applyNetwork((await load()).settings);
      }
      return follow(saved, 'settings-save', kind);
    },
    restoreDefaultSettings: async ({ kind }) =>
      follow(await settings.restoreDefaults(), 'advanced-restore-defaults', kind),
  };
}
