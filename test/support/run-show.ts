import assert from 'node:assert/strict';
import { recordOf } from '../../app/morvane-core/settings/stored-values';
import type { Services } from '../../app/workspace/services';
import {
  type Cue,
  type CueList,
  createCue,
  normalizeCueType,
} from '../../app/workspace/show-model';
import { createHandClock, type HandClock } from './clock';
import { createPlayers, type PlayerFaults, type Players } from './players';
import { createQuietAreas } from './quiet-areas';

/** A cue as a scenario names it. What it leaves open is as in a new show, without stop fades. */
export type ShowCue = Partial<Omit<Cue, 'id' | 'parentId' | 'level' | 'type'>> & {
  number: string;
  type: string;
  /** What a group holds. */
  children?: ShowCue[];
};

/** When, in seconds of the show, the operator does what. Cues go by their numbers. */
export type Step =
  | [at: number, what: 'go' | 'stop' | 'cut' | 'select', cue: string]
  | [at: number, what: 'pause' | 'resume', cue?: string]
  | [at: number, what: 'stopAll' | 'shutdown' | 'undo' | 'redo']
  | [at: number, what: 'seek', cue: string, seconds: number]
  | [at: number, what: (show: RunningShow) => unknown]
  | Edit;

type Edit =
  | [at: number, what: 'edit', cue: string, fields: Partial<Cue>]
  | [at: number, what: 'move', cue: string, before: string]
  | [at: number, what: 'delete', cue: string];

export interface Scenario {
  cues: ShowCue[];
  /** The rows of a second list, which isn't visible. */
  otherCues?: ShowCue[];
  steps: Step[];
  /** How the media of some cues behaves, by number. */
  media?: Record<string, PlayerFaults>;
  settings?: Record<string, boolean | number | string>;
  /** How many seconds the show runs; an hour when missing. */
  seconds?: number;
}

export interface RunningShow {
  services: Services;
  clock: HandClock;
  players: Players;
  /** "0.000 started 1": what peers and the log were told, with the second. */
  journal: string[];
  /** All that stood in the log. */
  log: string[];
  cue(number: string): Cue;
}

/** Runs a show without a page and without real time, and tells what happened in it. */
export async function runShow(scenario: Scenario): Promise<RunningShow> {
  const show = openShow(scenario);
  const { clock } = show;
  const begin = clock.now();
  for (const step of scenario.steps) {
    await clock.move(begin + step[0] * 1000 - clock.now());
    take(show, step);
    await clock.move(0);
  }
  await clock.move(begin + (scenario.seconds ?? 3600) * 1000 - clock.now());
  return show;
}

/** The same show, to be led by hand. */
export function openShow({ cues, otherCues, media = {}, settings = {} }: Omit<Scenario, 'steps'>) {
  const clock = createHandClock();
  const players = createPlayers(clock, media, () => services.playback);
  const services = createQuietAreas(clock, players);
  const { journal, log } = listen(services);
  for (const [path, value] of Object.entries(settings)) {
    services.settings.set(path, value as never, 'test');
  }
  fill(services, cues, otherCues);
  const cue = (number: string) =>
    services.show.lists.flatMap((list) => list.cues).find((one) => one.number === number) ??
    assert.fail(`There is no cue ${number}.`);
  return { services, clock, players, journal, log, cue };
}

/** When all is over, nothing runs, waits or holds a voice or a picture. */
export function assertNothingLeft({ services, clock, players }: RunningShow, what = ''): void {
  assert.deepEqual(services.playback.activeCues(), [], what);
  assert.deepEqual(players.open, [], what);
  assert.equal(clock.waiting, 0, what);
}

/** How a refusal reads in the log. */
const REFUSAL =
  /disabled and was skipped|is already active|preparing output|was not started|no enabled child/;

function listen(services: Services): Pick<RunningShow, 'journal' | 'log'> {
  const journal: string[] = [];
  const log: string[] = [];
  const begin = services.clock.now();
  const note = (what: string, cue: unknown) => {
    journal.push(`${((services.clock.now() - begin) / 1000).toFixed(3)} ${what} ${cue}`);
  };
  services.control.logic.on('*', ({ type, payload }) => {
    const [, what] = type.match(/^(?:cue|group)\.(started|finished|stopped|paused|resumed)$/) ?? [];
    if (what) note(what, recordOf(payload).number);
  });
  services.log = (line) => {
    log.push(line);
    if (REFUSAL.test(line)) note('refused', line.match(/(?:cue|group) (\S+)/i)?.[1]);
  };
  return { journal, log };
}

function fill({ show, settings }: Services, cues: ShowCue[], otherCues: ShowCue[] = []): void {
  const rowsOf = (given: ShowCue[], parent?: Cue): Cue[] =>
    given.flatMap(({ children = [], ...fields }) => {
      const place = { parentId: parent?.id, level: parent ? (parent.level ?? 0) + 1 : 0 };
      const type = normalizeCueType(fields.type);
      const plain = { name: fields.number, autoFollow: false, startRules: {}, stopFadeTime: '0' };
      const cue = createCue(
        { ...plain, file: '/media', ...fields, ...place, type },
        settings.document,
      );
      return [cue, ...rowsOf(children, cue)];
    });
  const other: CueList = {
    id: 'other',
    name: 'Other',
    cues: [],
    selection: show.visible.selection,
  };
  show.edit({ unsaved: false }, (write) => {
    write.lists([show.visible, other]);
    write.rows(show.visible, rowsOf(cues));
    write.rows(other, rowsOf(otherCues));
  });
}

/** Does what the step says, now. */
export function take(running: RunningShow, step: Step): void {
  const { services, cue } = running;
  const { playback, show } = services;
  if (typeof step[1] === 'function') {
    step[1](running);
    return;
  }
  const named = typeof step[2] === 'string' ? cue(step[2]) : null;
  const active = named && playback.getActiveCue(named);
  switch (step[1]) {
    case 'go':
      if (named) playback.playCue(named, { triggerSource: 'manual' });
      break;
    case 'stop':
      if (active) playback.stopActiveCue(active, { applyStopFade: true });
      break;
    case 'cut':
      if (active) playback.stopActiveCue(active);
      break;
    case 'pause':
      if (active) playback.setActiveCuePaused(active, true);
      else playback.pauseCue();
      break;
    case 'resume':
      if (active) playback.setActiveCuePaused(active, false);
      else playback.resumeCue();
      break;
    case 'seek':
      if (active) playback.seekActiveBranch(active, step[3]);
      break;
    case 'stopAll':
      playback.stopAll();
      break;
    case 'shutdown':
      playback.shutdown('test');
      break;
    case 'select':
      services.cueList.selectCue(named);
      break;
    case 'undo':
      show.undoCueEdit();
      break;
    case 'redo':
      show.redoCueEdit();
      break;
    default:
      change(running, step);
  }
}

function change({ services: { show }, cue }: RunningShow, step: Edit): void {
  const one = cue(step[2]);
  const list = show.homeOf(one) ?? assert.fail(`Cue ${step[2]} has left the show.`);
  const others = list.cues.filter((row) => row !== one);
  show.edit({ undo: String(step[1]) }, (write) => {
    if (step[1] === 'edit') write.cue(one, step[3]);
    else if (step[1] === 'delete') write.rows(list, others);
    else write.rows(list, others.toSpliced(others.indexOf(cue(step[3])), 0, one));
  });
}

/** A step that shows the operator the second list. */
export function showOtherList({ services: { show } }: RunningShow): void {
  show.edit({ unsaved: false }, (write) => write.visible(show.lists[1] ?? show.visible));
}
