import type { Cue } from './cue';

export type CueType =
  | 'Group'
  | 'Audio'
  | 'Video'
  | 'Section'
  | 'Hold'
  | 'OSC'
  | 'MIDI'
  | 'Timecode'
  | 'Play'
  | 'Pause'
  | 'Stop'
  | 'Fade'
  | 'Release'
  | 'TTS';

/** A type that this version doesn't know, as a show brought it. */
export type UnknownCueType = string & { readonly isUnknown: true };

/** What sets a type of cue apart wherever cues are added, listed, counted and edited. */
export interface CueTypeRecord {
  /** The type's sign in lists and on cards. */
  readonly sign: string;
  /**
   * What says how long a cue plays. "nothing": the cue is done once it has acted. "typed or
   * endless": 0 seconds mean until the cue is stopped.
   */
  readonly length:
    | 'media'
    | 'words'
    | 'children'
    | 'fade time'
    | 'timecode range'
    | 'typed'
    | 'typed or endless'
    | 'nothing';
  /**
   * Whether the operator can type a cue's length. For media that is so until their file says it.
   */
  readonly takesLength: boolean;
  /**
   * Whether the start of a cue stops what runs, with "Stop previous cue when new cue starts". Types
   * that act on their target alone, or elsewhere, leave the others be.
   */
  readonly stopsOthers: boolean;
  /** What the operator chooses for it: a file to play, or a cue to act on. */
  readonly takes: 'file' | 'target' | null;
  /** The button that adds a cue of this type; null for what only older shows have. */
  readonly button: readonly [id: string, sign: string] | null;
}

/**
 * All types of cues, in the order of their buttons. What starts each of them stands in
 * `playback/start`.
 */
export const CUE_TYPES: Readonly<Record<CueType, CueTypeRecord>> = {
  Group: {
    sign: '📁',
    length: 'children',
    takesLength: false,
    stopsOthers: true,
    takes: null,
    button: ['createGroupBtn', '📁'],
  },
  Audio: {
    sign: '♫',
    length: 'media',
    takesLength: true,
    stopsOthers: true,
    takes: 'file',
    button: ['addAudioBtn', '🎵'],
  },
  Video: {
    sign: '▣',
    length: 'media',
    takesLength: true,
    stopsOthers: true,
    takes: 'file',
    button: ['addVideoBtn', '🎬'],
  },
  // A heading, which never plays.
  Section: {
    sign: '',
    length: 'nothing',
    takesLength: true,
    stopsOthers: false,
    takes: null,
    button: ['addSectionBtn', '━'],
  },
  Hold: {
    sign: '⏳',
    length: 'typed',
    takesLength: true,
    stopsOthers: true,
    takes: null,
    button: ['addHoldBtn', '⏳'],
  },
  OSC: {
    sign: '◎',
    length: 'nothing',
    takesLength: true,
    stopsOthers: false,
    takes: null,
    button: ['addNetworkBtn', '🌐'],
  },
  MIDI: {
    sign: '▦',
    length: 'nothing',
    takesLength: false,
    stopsOthers: false,
    takes: null,
    button: ['addMidiBtn', '🎹'],
  },
  Timecode: {
    sign: '⏱',
    length: 'timecode range',
    takesLength: false,
    stopsOthers: true,
    takes: null,
    button: ['addTimecodeBtn', '⏱'],
  },
  Play: {
    sign: '▶',
    length: 'nothing',
    takesLength: true,
    stopsOthers: true,
    takes: 'target',
    button: ['addPlayBtn', '▶'],
  },
  Pause: {
    sign: '⏸',
    length: 'nothing',
    takesLength: true,
    stopsOthers: false,
    takes: 'target',
    button: ['addPauseBtn', '⏸'],
  },
  Stop: {
    sign: '■',
    length: 'nothing',
    takesLength: true,
    stopsOthers: false,
    takes: 'target',
    button: ['addStopBtn', '■'],
  },
  Fade: {
    sign: '✦',
    length: 'fade time',
    takesLength: false,
    stopsOthers: false,
    takes: 'target',
    button: ['addFadeBtn', '🎚'],
  },
  Release: {
    sign: '⤴',
    length: 'nothing',
    takesLength: true,
    stopsOthers: false,
    takes: 'target',
    button: ['addDevampBtn', '🔓'],
  },
  TTS: {
    sign: '💬',
    length: 'words',
    takesLength: true,
    stopsOthers: true,
    takes: 'file',
    button: null,
  },
};

const UNKNOWN: CueTypeRecord = {
  sign: '●',
  length: 'typed or endless',
  takesLength: true,
  stopsOthers: true,
  takes: null,
  button: null,
};

export const ALL_CUE_TYPES = Object.keys(CUE_TYPES) as readonly CueType[];

/** Types by the names that shows gave them, in lower case. */
const byStoredName = new Map<string, CueType>([
  ...ALL_CUE_TYPES.map((type) => [type.toLowerCase(), type] as const),
  ['devamp', 'Release'],
  ['network', 'OSC'],
]);

/** A stored type as cues have it: each known one has one spelling, and others stay as they are. */
export function normalizeCueType(stored: string): Cue['type'] {
  return byStoredName.get(stored.trim().toLowerCase()) ?? (stored as UnknownCueType);
}

type Typed = Pick<Cue, 'type'>;

/** What a table holds for the cue's type. */
export function forCueType<Value>(
  table: { readonly [Type in CueType]?: Value },
  { type }: Typed,
): Value | undefined {
  return Object.hasOwn(table, type) ? table[type as CueType] : undefined;
}

export function getCueTypeRecord(cue: Typed): CueTypeRecord {
  return forCueType(CUE_TYPES, cue) ?? UNKNOWN;
}

export function isOneOf(types: readonly CueType[], { type }: Typed): boolean {
  return (types as readonly string[]).includes(type);
}

export function isGroupCue({ type }: Typed): boolean {
  return type === 'Group';
}

/** Audio or Video. */
export function isMediaCue(cue: Typed): boolean {
  return getCueTypeRecord(cue).length === 'media';
}

/** Whether the cue can be done as soon as it starts, since it acts and doesn't play. */
export function isDoneAtOnce(cue: Typed): boolean {
  return isControlCue(cue) || getCueTypeRecord(cue).length === 'nothing';
}

/** A Section is a heading and never plays. */
export function isNonPlayableCue({ type }: Typed): boolean {
  return type === 'Section';
}

export function isPlayableCue(cue: Pick<Cue, 'type' | 'armed'>): boolean {
  return cue.armed !== false && !isNonPlayableCue(cue);
}

const typesTaking = (what: 'file' | 'target') =>
  ALL_CUE_TYPES.filter((type) => CUE_TYPES[type].takes === what);

/** The types of cues that act on another cue. */
export const CONTROL_TYPES: readonly CueType[] = typesTaking('target');

/** The types of cues for which the operator can choose a file. */
export const MEDIA_SOURCE_TYPES: readonly CueType[] = typesTaking('file');

export function isControlCue(cue: Typed): boolean {
  return getCueTypeRecord(cue).takes === 'target';
}

/** The sign of the cue's type; a Section has none. */
export function getCueTypeIcon(cue: Typed): string {
  return getCueTypeRecord(cue).sign;
}
