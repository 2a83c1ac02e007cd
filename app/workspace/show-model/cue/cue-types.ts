import type { Cue } from './cue';

type Typed = Pick<Cue, 'type'>;

/** Types by the names that they have now. */
export function normalizeCueType(type: string): string {
  if (type === 'Devamp') return 'Release';
  if (type === 'Network') return 'OSC';
  return type;
}

const names = new Map<string, string>();

/** The type's name in lower case, to be compared. */
export function getCueTypeName({ type }: Typed): string {
  const known = names.get(type);
  if (known !== undefined) return known;
  const name = normalizeCueType(type).trim().toLowerCase();
  names.set(type, name);
  return name;
}

/** What a table holds for the cue's type. Shows bring types that no table knows. */
export function forCueType<Value>(
  table: Readonly<Record<string, Value>>,
  cue: Typed,
): Value | undefined {
  const name = getCueTypeName(cue);
  return Object.hasOwn(table, name) ? table[name] : undefined;
}

export function isGroupCue(cue: Typed): boolean {
  return getCueTypeName(cue) === 'group';
}

/** Audio or Video. */
export function isMediaCue(cue: Typed): boolean {
  return ['audio', 'video'].includes(getCueTypeName(cue));
}

/** A Section is a heading and never plays. */
export function isNonPlayableCue(cue: Typed): boolean {
  return getCueTypeName(cue) === 'section';
}

export function isPlayableCue(cue: Pick<Cue, 'type' | 'armed'>): boolean {
  return cue.armed !== false && !isNonPlayableCue(cue);
}

/** The types of cues that act on another cue. */
export const CONTROL_TYPES: readonly string[] = ['Play', 'Pause', 'Stop', 'Fade', 'Release'];

export function isControlActionCueType(type: string): boolean {
  return CONTROL_TYPES.includes(normalizeCueType(type));
}

/** The types of cues for which the operator can choose a file. */
export const MEDIA_SOURCE_TYPES: readonly string[] = ['Audio', 'Video', 'TTS'];

export function cueSupportsMediaSource(type: string): boolean {
  return MEDIA_SOURCE_TYPES.includes(normalizeCueType(type));
}

const GLYPHS: Record<string, string> = {
  group: '📁',
  audio: '♫',
  video: '▣',
  midi: '▦',
  timecode: '⏱',
  osc: '◎',
  play: '▶',
  pause: '⏸',
  stop: '■',
  fade: '✦',
  release: '⤴',
  tts: '💬',
  hold: '⏳',
  section: '',
};

/** The sign of the cue's type; a Section has none. */
export function getCueTypeIcon(cue: Typed): string {
  return forCueType(GLYPHS, cue) ?? '●';
}
