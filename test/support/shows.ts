/**
 * Shows, their files and their snapshots as the application has them, with the page in Node and
 * without a window.
 */

import { existsSync, readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { handlerName, type PageLoad } from '../../app/bridge/operations';
import { createPageBridge, type Wire } from '../../app/bridge/page-bridge';
import type { OpenShow } from '../../app/bridge/requests/windows';
import { createSettingsManager } from '../../app/main/settings/settings-manager';
import { createShows } from '../../app/main/shows/requests';
import { createPendingStartupCommand } from '../../app/main/windows/startup-command';
import { createServices } from '../../app/workspace/create-services';
import type { Services } from '../../app/workspace/services';
import { createHandClock, type HandClock } from './clock';
import { answerDialogs } from './page-dialogs';

export interface ShowsInNode {
  readonly clock: HandClock;
  /** What the main process hands to the next page. */
  readonly command: ReturnType<typeof createPendingStartupCommand>;
  /** A page that has just been loaded. Those before it are gone. */
  loadPage(): Services;
  /** The snapshots on disk: the names of their shows, and what they hold. */
  snapshots(): { name: string; data: string }[];
}

export function createShowsInNode(userData: string): ShowsInNode {
  const clock = createHandClock();
  const shows = createShows({
    userData,
    settings: createSettingsManager(userData),
    dialogs: answerDialogs([]),
    date: clock.date,
    documentsFolder: Promise.resolve(userData),
    openShow: () => command.openShow(),
  });
  const command: ShowsInNode['command'] = createPendingStartupCommand(shows.files.readProjectFile);
  let loads = 0;

  return {
    clock,
    command,

    loadPage() {
      loads += 1;
      const page: PageLoad = { id: loads, kind: 'workspace' };
      const handlers: Record<string, unknown> = {
        ...shows.handlers,
        getStartupCommand: () => command.answer(),
        reportOpenShow: (_from: PageLoad, open: OpenShow) => command.follow(open),
      };
      const wire: Wire = {
        async request(channel, args) {
          const handler = handlers[handlerName(page.kind, channel) ?? ''];
          if (page.id !== loads || typeof handler !== 'function') return { ok: true };
          // As over the wire, a handler that throws is an answer, too.
          return Promise.resolve(handler(page, ...args)).catch((error) => ({ ok: false, error }));
        },
        on: () => () => {},
      };
      const bridge = createPageBridge(wire, { pathOf: () => '', holdKeys: () => () => {} });
      const services = createServices({ clock, bridge });
      services.log = () => {};
      services.playback.shutdown = async () => {};
      services.workspaceWindow.setTemporaryStatusMessage = () => () => {};
      return services;
    },

    snapshots() {
      const folder = path.join(userData, 'Recovery');
      const names = existsSync(folder) ? readdirSync(folder) : [];
      return names
        .filter((name) => name.endsWith('.recovery.json'))
        .flatMap((name) => {
          try {
            const { projectName, data } = JSON.parse(readFileSync(path.join(folder, name), 'utf8'));
            return { name: projectName, data };
          } catch {
            // It was cleared since the folder was read.
            return [];
          }
        });
    },
  };
}
