import assert from 'node:assert/strict';
import { recordOf } from '../../app/morvane-core/settings/stored-values';
import type { Cue } from '../../app/workspace/show-model';
import type { PlayerFaults } from './players';
import { createRandom, randomFrom } from './random';
import {
  assertNothingLeft,
  openShow,
  type RunningShow,
  type ShowCue,
  type Step,
  take,
} from './run-show';

const CUES = 60;
const HOUR_MS = 3_600_000;

/**
 * Plays a show for hours, with an operator who does anything at any time. All along each cue has one
 * run at most, and each run ends once. At the end nothing is left.
 */
export async function soak(
  seed: number,
  { hours = 8, afterHour }: { hours?: number; afterHour?: (hour: number) => void } = {},
): Promise<void> {
  const pick = randomFrom(seed);
  // Random groups draw from here as well.
  const { random } = Math;
  Math.random = createRandom(seed + 1);
  try {
    const show = openShow({ cues: createCues(pick), media: pickFaults(pick) });
    const reserved = countReservations(show);
    const getFaults = watchRuns(show);
    for (let hour = 1; hour <= hours; hour += 1) {
      const end = show.clock.now() + HOUR_MS;
      while (show.clock.now() < end) {
        take(show, pickStep(show, pick));
        await show.clock.move(pick([0, 1, 50, 400, 3000, 20_000]));
        assert.deepEqual(getFaults(), []);
        forget(show);
      }
      afterHour?.(hour);
    }
    const { playback } = show.services;
    const stopped = playback.stopAll();
    await show.clock.move(60_000);
    assert.equal(await stopped, true);
    assertNothingLeft(show);
    assert.deepEqual(getFaults(), []);
    assert.equal(reserved.size, 0);
  } finally {
    Math.random = random;
  }
}

type Pick = ReturnType<typeof randomFrom>;

function createCues(pick: Pick): ShowCue[] {
  let number = 0;
  function create(depth: number): ShowCue {
    number += 1;
    const type = pick([...MEDIA, ...ACTIONS, ...(depth < 3 ? ['Group', 'Group', 'Group'] : [])]);
    const cue = { number: `${number}`, type, ...pickFields(pick) };
    if (type !== 'Group') return cue;
    return { ...cue, children: pick([[1], [1, 2], [1, 2, 3, 4]]).map(() => create(depth + 1)) };
  }
  const cues: ShowCue[] = [];
  while (number < CUES) cues.push(create(0));
  return cues;
}

const MEDIA = ['Audio', 'Audio', 'Audio', 'Video', 'Hold', 'Hold'];
const ACTIONS = ['Play', 'Pause', 'Stop', 'Release', 'Fade'];

/** Any of these may also change while the cue runs. */
function pickFields(pick: Pick): Partial<Cue> {
  const groupLoopMode = pick(['Off', 'Count', 'Infinite'] as const);
  return {
    armed: pick([true, true, true, true, false]),
    duration: pick(['00:00', '00:01', '00:07', '01:30', '12:00']),
    preWait: pick(['', '', '', '00:02']),
    postWait: pick(['', '', '', '00:03']),
    autoFollow: pick([true, false]),
    loopEnabled: pick([true, false, false, false]),
    stopFadeTime: pick(['0', '0.5', '4']),
    groupPlaybackMode: pick(['All', 'Playlist', 'Random'] as const),
    groupLoopMode,
    groupLoopEnabled: groupLoopMode !== 'Off',
    groupLoopCount: pick([1, 2, 3]),
    videoPlaybackMode: pick(['selected-zones', 'video-wall'] as const),
  };
}

function pickFaults(pick: Pick): Record<string, PlayerFaults> {
  const faults: PlayerFaults[] = [
    {},
    {},
    { readies: 0.3, begins: 0.02 },
    { readies: 5 },
    { fails: 'No such file' },
  ];
  return Object.fromEntries(Array.from({ length: 2 * CUES }, (_, row) => [row, pick(faults)]));
}

function pickStep({ services }: RunningShow, pick: Pick): Step {
  const { playback, show } = services;
  const { cues } = show.visible;
  if (cues.length < CUES / 2) return [0, 'undo'];
  const { number } = pick(cues);
  const running = playback.activeCues().filter(({ cue }) => show.homeOf(cue));
  const one = running.length > 0 ? pick(running).cue.number : number;
  // Most of what an operator does is GO.
  if (pick([true, false])) return [0, 'go', number];
  return pick<Step>([
    [0, 'pause'],
    [0, 'resume'],
    [0, 'resume'],
    [0, 'resume'],
    [0, 'pause', one],
    [0, 'resume', one],
    [0, 'resume', one],
    [0, 'stop', one],
    [0, 'cut', one],
    [0, 'seek', one, pick([0, 1, 5, 60, 1000])],
    [0, 'seek', one, pick([0, 1, 5, 60, 1000])],
    [0, 'edit', one, { ...pickFields(pick), actionCueId: pick(cues).number }],
    [0, 'edit', number, { ...pickFields(pick), actionCueId: pick(cues).number }],
    [0, 'move', one, cues.find((cue) => cue.number !== one)?.number ?? one],
    [0, 'delete', one],
    [0, 'undo'],
    [0, 'undo'],
    [0, 'redo'],
    ...pick<Step[]>([[], [], [], [], [], [[0, 'stopAll']], [[0, 'shutdown']]]),
  ]);
}

/** Follows each run from its start until its stop is told. What it answers tells what was wrong. */
function watchRuns({ services: { playback, control } }: RunningShow): () => string[] {
  const runs = new Map<unknown, number>();
  const faults: string[] = [];
  playback.onChange(() => {
    for (const { id, cue } of playback.activeCues()) {
      if ((runs.get(cue.id) ?? id) !== id) faults.push(`Cue ${cue.number} runs twice.`);
      runs.set(cue.id, id);
    }
    const parents = playback.activeCues().flatMap(({ parent }) => parent ?? []);
    const single = parents.filter((group) => playback.getPlaylistWindow(group).current);
    if (new Set(single).size < single.length) faults.push('Two children play at once.');
  });
  control.logic.on('*', ({ type, payload }) => {
    if (!/^(cue|group)\.stopped$/.test(type)) return;
    const { id, number } = recordOf(payload);
    if (!runs.delete(id)) faults.push(`Cue ${number} ended twice.`);
  });
  return () => {
    const running = playback.activeCues().length;
    return runs.size === running ? faults : [...faults, `${runs.size - running} never ended.`];
  };
}

function countReservations({ services: { transport } }: RunningShow): ReadonlySet<object> {
  const reserved = new Set<object>();
  transport.reserveLaunch = (cues) => {
    const launch = { cues };
    reserved.add(launch);
    return () => reserved.delete(launch);
  };
  return reserved;
}

/** Empties the test's own notes, so that they don't look like memory that the show has kept. */
function forget({ journal, log, players }: RunningShow): void {
  const fault = log.find((line) => line.startsWith('Cue start error'));
  assert.equal(fault, undefined);
  for (const notes of [journal, log, players.heard, players.seen]) notes.length = 0;
}
