import { isModifier, type KeyPress, latinKey } from './shortcuts';

/** The pressed key as a hot key's text, like "Ctrl + Shift + Q"; empty for modifiers alone. */
export function formatCapturedHotKey(event: KeyPress, key = latinKey(event)): string {
  if (!key || isModifier(key)) return '';
  const held = [
    event.ctrlKey && 'Ctrl',
    event.shiftKey && 'Shift',
    event.altKey && 'Alt',
    event.metaKey && 'Meta',
  ];
  return [...held.filter(Boolean), keyName(key)].join(' + ');
}

function keyName(key: string): string {
  if (key === ' ') return 'Space';
  return key.length === 1 ? key.toUpperCase() : key.replace(/^Arrow(?=.)/, 'Arrow ');
}
