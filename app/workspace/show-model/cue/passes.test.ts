/*
 * Checks which stretches of a cue's file are heard, and in what order. Each case builds a cue from
 * a few fields, lets getCuePasses part it, and walks the result with enter and turn into texts
 * such as '20–80'. The last test also carries what was heard over to a cue whose points have
 * changed.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { enter, PASS_RATE, turn } from '../../../morvane-core/sound/passes';
import type { Cue } from './cue';
import { type CuePasses, getCuePasses, getHeard, getHeardBefore, NOTHING_HEARD } from './passes';

/**
 * A length of 100 seconds makes a marker's percent equal its second, so the expected texts can be
 * read straight off the points.
 */
const cueOf = (fields: object) =>
  ({ type: 'Audio', durationSeconds: 100, ...fields }) as unknown as Cue;
const marker = (percent: number, loopCount: number) => ({ percent, loopCount });

/** In seconds, the first stretches that are heard from a place on. */
function heardOf(passes: CuePasses, fromSeconds = 0, most = 7): string[] {
  const heard: string[] = [];
  let place: ReturnType<typeof turn> = enter(passes, fromSeconds * PASS_RATE);
  // An endless loop or marker gives a next place again and again, so `most` is what ends the walk
  // there.
  while (place && heard.length < most) {
    const to = passes.stretches[place.stretch]?.to ?? null;
    heard.push(`${place.frame / PASS_RATE}–${to === null ? 'end' : to / PASS_RATE}`);
    place = turn(passes, place);
  }
  return heard;
}

test('a cue plays from In to Out, with the repeats of its markers and its loop', () => {
  // In the case of a loop within In and Out, loopOut at 95 seconds is cut to Out at 90: the first
  // pass starts at In, 10, and the later ones at loopIn, 30.
  const cases: [what: string, cue: object, heard: string[]][] = [
    ['no points', {}, ['0–end']],
    ['In and Out', { cueEditorMarkers: { in: 80, out: 20 } }, ['20–80']],
    [
      'markers, of which one owns no frame',
      { cueEditorMarkers: { markers: [marker(50, 0), marker(20, 2), marker(20, -1)] } },
      ['0–20', '0–20', '0–20', '20–50', '50–end'],
    ],
    [
      'a loop begins anew with all its repeats',
      { loopEnabled: true, cueEditorMarkers: { in: 10, out: 90, markers: [marker(50, 1)] } },
      ['10–50', '10–50', '50–90', '10–50', '10–50', '50–90', '10–50'],
    ],
    [
      'a loop within In and Out',
      { loop: true, loopIn: '00:30', loopOut: '01:35', cueEditorMarkers: { in: 10, out: 90 } },
      ['10–90', '30–90', '30–90', '30–90', '30–90', '30–90', '30–90'],
    ],
    [
      'a loop outside of In and Out',
      { loop: true, loopIn: '00:05', loopOut: '00:08', cueEditorMarkers: { in: 10 } },
      ['10–end', '10–end', '10–end', '10–end', '10–end', '10–end', '10–end'],
    ],
    [
      'a loop whose end is written in milliseconds',
      { loop: true, durationSeconds: 100.0004, loopOut: '01:40.000' },
      ['0–end', '0–end', '0–end', '0–end', '0–end', '0–end', '0–end'],
    ],
    ['the sound of a picture', { type: 'Video', cueEditorMarkers: { in: 10 } }, ['0–end']],
  ];
  for (const [what, cue, heard] of cases) {
    assert.deepEqual(heardOf(getCuePasses(cueOf(cue))), heard, what);
  }
});

test('what is let go ends with its pass, and an endless marker is left', () => {
  const released = { loopReleased: true };
  const loop = cueOf({
    loop: true,
    loopOut: '00:40',
    cueEditorMarkers: { markers: [marker(20, -1)] },
  });
  assert.deepEqual(heardOf(getCuePasses(loop), 0, 3), ['0–20', '0–20', '0–20']);
  // Released, the endless marker counts once and the loop doesn't begin anew, yet the sound still
  // ends at loopOut, 40, and not at the file's end.
  assert.deepEqual(heardOf(getCuePasses(loop, released), 15), ['15–20', '20–40']);
});

test('markers that are behind stay so when points are changed, and repeats count on', () => {
  const points = (first: number, second: number) =>
    cueOf({ cueEditorMarkers: { markers: [marker(first, 1), marker(second, 2)] } });
  const before = getCuePasses(points(20, 40));
  // Stretch 1 with one repeat made means that marker 0 is passed and marker 1 has one of its two
  // repeats left.
  const heard = getHeard(before, NOTHING_HEARD, { stretch: 1, made: 1 });
  // The marker that is over is moved ahead of the sound, the other one behind it.
  assert.deepEqual(heardOf(getCuePasses(points(60, 40), null, heard), 30), [
    '30–40',
    '0–40',
    '40–60',
    '60–end',
  ]);
  // Marker 1 now lies at 25, behind the sound at 30, but still owes a repeat, so the sound goes
  // back to 20.
  assert.deepEqual(heardOf(getCuePasses(points(20, 25), null, heard), 30), ['20–25', '25–end']);
  // A jump to 30 passes marker 0 and counts no repeats of marker 1, so both of its repeats are
  // still to come.
  const moved = getHeardBefore(points(20, 40), 30);
  assert.deepEqual(heardOf(getCuePasses(points(20, 40), null, moved), 30), [
    '30–40',
    '20–40',
    '20–40',
    '40–end',
  ]);
});
