import type { ActiveCue } from '../../playback';
import type { Needs } from '../../services';
import type { Cue } from '../../show-model';
import { dispatchShortcutAction } from '../shortcut-actions';
import type { Listeners } from '../start-rules/listeners';
import { type OscErrorCode, oscError } from './messages';
import { decodeOscCueIdentifier, type OscRequest, readOscCommand } from './read-command';

/** So many mistakes are answered in a second. More of them are a flood, and GO would wait behind it. */
const MOST_ANSWERS = 50;

type CueRequest = Extract<OscRequest, { number: string }>;

/** Returns what does the command that an address stands for, in the visible list. */
export function createOscCommands(
  services: Needs<'bridge' | 'clock' | 'show' | 'playback' | 'cueList'>,
  listeners: Listeners,
): (address: string) => Promise<void> {
  let answers = { second: 0, count: 0 };

  function answerMistake(code: OscErrorCode, value: string): void {
    const second = Math.floor(services.clock.now() / 1000);
    if (second !== answers.second) answers = { second, count: 0 };
    answers.count += 1;
    if (answers.count <= MOST_ANSWERS) oscError(services, code, value);
  }

  const doToRunning: Record<Exclude<CueRequest['kind'], 'start'>, (cue: ActiveCue) => unknown> = {
    pause: (cue) => services.playback.setActiveCuePaused(cue, true),
    resume: (cue) => services.playback.setActiveCuePaused(cue, false),
    stop(cue) {
      services.playback.stopActiveCue(cue, { applyStopFade: true, reason: 'osc-stop-cue' });
    },
  };

  /** The cues of the visible list that are called so; when none is, 70 also means the cue "٧٠". */
  function findCalled(number: string): readonly Cue[] {
    const { show } = services;
    const cues = listeners.find({ number }).filter((cue) => show.homeOf(cue) === show.visible);
    const plain = (text: string) => text.trim().toLowerCase();
    const exact = cues.filter((cue) => plain(cue.number) === plain(number));
    return exact.length > 0 ? exact : cues;
  }

  async function runForCue({ kind, number }: CueRequest): Promise<void> {
    const { playback, cueList } = services;
    const cues = findCalled(decodeOscCueIdentifier(number));
    if (kind === 'start') {
      const [first, ...others] = cues;
      if (!first) return answerMistake('cue_not_found', number);
      if (others.length > 0) answerMistake('duplicate_cue_number', number);
      cueList.selectCue(first);
      return playback.playCue(first, { triggerSource: 'called' });
    }

    const running = cues.flatMap((cue) => playback.getActiveCue(cue) ?? []);
    if (running.length === 0) return answerMistake('cue_not_running', number);
    await Promise.all(running.map((active) => doToRunning[kind](active)));
  }

  return async (address) => {
    const request = readOscCommand(address);
    if (!request) return;
    if (request.kind === 'unknown') answerMistake('invalid_command', request.word);
    else if (request.kind === 'action') await dispatchShortcutAction(services, request.action);
    else await runForCue(request);
  };
}
