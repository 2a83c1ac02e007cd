import type { Handlers } from '../../bridge/operations';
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
  sendToPages(update: SettingsUpdate): void;
}

type SettingsChannel = 'settings-load' | 'settings-save' | 'advanced-restore-defaults';

/** What pages ask of the settings, and what follows for the rest of the application. */
export function createSettingsRequests({
  clock,
  settings,
  networkControl,
  sleepProtection,
  sendToPages,
}: SettingsRequestsNeeds): Pick<Handlers, SettingsChannel> {
  /** With the devices of the open show, while the file can't take them. */
  let unstored: DeepReadonly<SettingsDocument> | null = null;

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
    await applyNetwork(saved.settings);
    return reply;
  }

  return {
    async 'settings-load'() {
      const loaded = await settings.load();
      await applyNetwork(unstored ?? loaded.settings);
      return { ...loaded, settings: { ...loaded.settings } };
    },
    async 'settings-save'({ kind }, document) {
      const saved = await settings.save(document);
      if (!saved.ok && kind === 'workspace') {
        // The workspace goes by what it saves already, and devices have to reach it there.
        unstored = sanitize(mergeSettings((await settings.load()).settings, document));
        await applyNetwork(unstored);
      }
      return follow(saved, 'settings-save', kind);
    },
    'advanced-restore-defaults': async ({ kind }) =>
      follow(await settings.restoreDefaults(), 'advanced-restore-defaults', kind),
  };
}
