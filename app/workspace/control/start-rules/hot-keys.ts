import { getHotKeyName, getKeyHolder } from '../../../morvane-core/control/key-holder';
import { actionNames } from '../../../morvane-core/control/shortcuts';
import type { Needs } from '../../services';
import type { HotKeys } from '..';
import type { Listeners } from './listeners';

export function createHotKeys(services: Needs<'settings'>, listeners: Listeners): HotKeys {
  const whoHasKey: HotKeys['whoHasKey'] = (names, besides = []) =>
    getKeyHolder(names, services.settings.document.shortcuts.keyboard, (hotKey) =>
      listeners.find({ hotKey }).filter((cue) => !besides.includes(cue)),
    );

  return {
    whoHasKey,
    getHotKeyFault(cue) {
      const name = getHotKeyName(cue.startRules ?? {});
      const holder = name && whoHasKey([name]);
      if (!holder || ('cue' in holder && holder.cue === cue)) return '';
      const does =
        'action' in holder
          ? `is the shortcut “${actionNames[holder.action]}” and starts no cue`
          : `starts cue ${holder.cue.number} “${holder.cue.name || 'Untitled Cue'}” and not this one`;
      return `The key ${cue.startRules?.hotCueKey} ${does}. Choose another one on the tab “Automation”.`;
    },
  };
}
