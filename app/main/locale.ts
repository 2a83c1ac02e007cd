import type { Handlers } from '../bridge/operations';
import { LANGUAGE } from '../morvane-core/settings/language';
import type { Windows } from './windows/windows';

/** Has every window show the language that one of them was set to. */
export function createLocaleRequests({
  broadcast,
}: Pick<Windows, 'broadcast'>): Pick<Handlers, 'broadcastLocale'> {
  return {
    broadcastLocale(_from, code) {
      const locale = LANGUAGE.read(code);
      broadcast('i18n:locale-changed', locale);
      return { ok: true, locale };
    },
  };
}
