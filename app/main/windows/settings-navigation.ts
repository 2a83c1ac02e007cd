import type { SettingsTarget } from '../../bridge/operations';

/** Pages send a page's id alone, or a record; null when they name no page. */
export function normalizeSettingsNavigationTarget(target: unknown): SettingsTarget | null {
  const given: Record<string, unknown> =
    typeof target === 'object' && target !== null ? { ...target } : { tabId: target };
  const tabId = trimmed(given.tabId);
  if (tabId === '') return null;
  return { tabId, source: trimmed(given.source), refreshAudio: given.refreshAudio === true };
}

function trimmed(value: unknown): string {
  return typeof value === 'string' ? value.trim() : '';
}
