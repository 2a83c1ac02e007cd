import type { Handlers } from '../../bridge/operations';
import type { PendingStartupCommand } from './startup-command';
import { runMenuRole } from './view-menu';
import { UNTITLED, type Windows } from './windows';

interface WindowRequestsNeeds {
  windows: Windows;
  startupCommand: PendingStartupCommand;
  quit(): void;
}

type WindowChannel =
  | 'get-startup-command'
  | 'set-window-title'
  | 'report-open-show'
  | 'open-settings-window'
  | 'morvane-menu-role'
  | 'ack-window-close-request'
  | 'cancel-window-close'
  | 'confirm-window-close'
  | 'close-project'
  | 'quit-app';

/** What pages ask of the windows. */
export function createWindowRequests({
  windows,
  startupCommand,
  quit,
}: WindowRequestsNeeds): Pick<Handlers, WindowChannel> {
  return {
    'get-startup-command': async () => startupCommand.answer(),

    async 'set-window-title'(_from, title) {
      await windows.workspace?.window.setTitle(title || UNTITLED);
      return { ok: true };
    },

    'report-open-show'(_from, path) {
      startupCommand.follow(path);
      return { ok: true };
    },

    async 'open-settings-window'(_from, target) {
      await windows.createSettingsWindow(target);
      return { ok: true };
    },

    async 'morvane-menu-role'(_from, id) {
      const window = windows.current();
      return window && (await runMenuRole(id, window)) ? { ok: true } : { ok: false };
    },

    'ack-window-close-request'(_from, requestId) {
      console.log('[MAIN][CONFIRM] ack-window-close-request', requestId);
      windows.workspace?.handshake.acknowledge(requestId);
      return { ok: true };
    },

    'cancel-window-close'(_from, requestId) {
      console.log('[MAIN][CONFIRM] cancel-window-close', requestId);
      windows.workspace?.handshake.keepOpen(requestId);
      return { ok: true };
    },

    async 'confirm-window-close'(_from, requestId) {
      console.log('[MAIN][CONFIRM] confirm-window-close', requestId);
      windows.workspace?.handshake.settle(requestId);
      await windows.goHome();
      return { ok: true };
    },

    async 'close-project'() {
      console.log('[MAIN] close-project requested');
      windows.workspace?.handshake.settle();
      await windows.goHome();
      return { ok: true };
    },

    'quit-app'() {
      console.log('[MAIN][CONFIRM] quit-app requested');
      quit();
      return { ok: true };
    },
  };
}
