import type { ShortcutAction } from '../../../morvane-core/control/shortcuts';

/** What can be done to the cue that an address names. */
type CueCommand = 'start' | 'pause' | 'resume' | 'stop';

/** What an OSC address asks for. */
export type OscRequest =
  | { kind: 'action'; action: ShortcutAction }
  /** `number` is a cue's number as it stands in the address. */
  | { kind: CueCommand; number: string }
  | { kind: 'unknown'; word: string };

const actions: Record<string, ShortcutAction> = {
  go: 'go',
  play: 'go',
  trigger: 'go',
  fire: 'go',
  pause: 'pause',
  stop: 'stop',
  stopall: 'stopAll',
  next: 'nextCue',
  previous: 'previousCue',
  undo: 'undo',
  redo: 'redo',
};

const cueCommands: Record<string, CueCommand> = {
  go_cue: 'start',
  play_cue: 'start',
  trigger_cue: 'start',
  fire_cue: 'start',
  pause_cue: 'pause',
  resume_cue: 'resume',
  stop_cue: 'stop',
};

/** What may stand behind "/tavolen/". */
export const ALL_COMMANDS = [...Object.keys(actions), ...Object.keys(cueCommands)];

/**
 * What Tavolen itself sends. A device may return whatever it hears: answered, each message would
 * bring two more, without end.
 */
const OWN_MESSAGES = ['error', 'cue'];

/** What Tavolen is asked for; null for what is meant for others. */
export function readOscCommand(address: string): OscRequest | null {
  const [prefix = '', command = '', ...rest] = address.trim().split('/').filter(Boolean);
  const word = command.toLowerCase();
  const isMeant = address.trim().startsWith('/') && /^(tavolen|morvane)$/i.test(prefix);
  if (!isMeant || word === '' || OWN_MESSAGES.includes(word)) return null;
  const action = Object.hasOwn(actions, word) && actions[word];
  if (action) return { kind: 'action', action };
  const kind = Object.hasOwn(cueCommands, word) && cueCommands[word];
  return kind ? { kind, number: rest.join('/') } : { kind: 'unknown', word };
}

/** The cue's number that a part of an address means. */
export function decodeOscCueIdentifier(text: string): string {
  try {
    return decodeURIComponent(text).trim();
  } catch {
    return text.trim();
  }
}
