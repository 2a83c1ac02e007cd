import assert from 'node:assert/strict';
import { test } from 'node:test';
import { cuesOf } from '../../../../test/support/cue-outline';
import { getGroupLengths, getTotalSeconds, updateAllGroupDurations } from '../groups/group-lengths';
import type { Cue } from './cue';
import { getCueLoopRange, type LoopRange } from './cue-loop';
import { getDurationDisplay, getDurationSeconds } from './durations';
import { mediaLengthFields } from './media-length';

const cueOf = (fields: Partial<Cue>) => ({ ...cuesOf('a')[0], ...fields }) as Cue;
const media = (durationSeconds: number) => mediaLengthFields(cueOf({}), durationSeconds)?.mvmedia;

test('a cue knows how long it lasts', () => {
  const cases: [cue: Partial<Cue>, seconds: number, shown: string][] = [
    [{ type: 'Fade', fadeGainTime: 2.5 }, 2.5, '00:03'],
    [{ type: 'Audio', durationSeconds: 0, mvmedia: media(12.3) }, 12.3, '00:12'],
    [{ type: 'Audio', duration: '01:30' }, 90, '01:30'],
    [{ type: 'Audio' }, 0, '00:00'],
    // Older shows may have kept another length beside the one that was typed.
    [{ type: 'Hold', duration: '00:02', durationSeconds: 9 }, 2, '00:02'],
    [{ type: 'Timecode', timecodeFrameRate: '25' }, 3600, '01:00:00:00'],
    [
      { type: 'Timecode', timecodeFrameRate: '29.97df', timecodeRangeTo: '02:00:00:00' },
      3599.9964,
      '01:00:00:00',
    ],
  ];
  for (const [fields, seconds, shown] of cases) {
    const cue = cueOf(fields);
    assert.ok(Math.abs(getDurationSeconds(cue) - seconds) < 1e-6, `${getDurationSeconds(cue)}`);
    assert.equal(getDurationDisplay(cue), shown);
  }
  const timed = { type: 'Audio', preWait: '00:02', duration: '10', postWait: '3' } as const;
  assert.equal(getTotalSeconds(cueOf(timed)), 15);
  const cueEditorMarkers = { in: 20, out: 80, markers: [{ percent: 50, loopCount: 3 }] };
  assert.equal(getTotalSeconds(cueOf({ ...timed, cueEditorMarkers })), 11);
});

test('the length of the media is kept where the cue has none', () => {
  assert.equal(mediaLengthFields(cueOf({}), 0), null);
  const fields = mediaLengthFields(cueOf({ endTime: '00:00.000' }), 125.4);
  assert.deepEqual(
    [fields?.durationSeconds, fields?.duration, fields?.endTime],
    [125.4, '02:05', '02:05'],
  );
  assert.equal(mediaLengthFields(cueOf({ endTime: '00:30.000' }), 125.4)?.endTime, undefined);
});

test('groups are as long as what they play', () => {
  const lengths = {
    a: { duration: '5' },
    b: { duration: '7', preWait: '1', postWait: '2' },
    c: { duration: '60', armed: false },
  };
  const counted = { groupLoopEnabled: true, groupLoopMode: 'Count', groupLoopCount: 3 } as const;
  const cases: [group: Partial<Cue>, shown: string, outer: number][] = [
    [{}, '00:10', 10],
    [{ groupPlaybackMode: 'Playlist' }, '00:15', 15],
    [{ groupPlaybackMode: 'Random' }, '00:00', 15],
    [counted, '00:10', 30],
    [{ ...counted, groupLoopMode: 'Infinite' }, '00:10', 10],
  ];
  for (const [group, shown, outer] of cases) {
    const cues = cuesOf('G -H --a --b --c', { ...lengths, H: group });
    const changes = updateAllGroupDurations(cues);
    assert.deepEqual(
      [...changes].map(([cue, fields]) => [cue.id, fields.duration]),
      [
        ['H', shown],
        ['G', `00:${outer}`],
      ],
    );
    assert.equal(getGroupLengths(cues).get(cues[0] as Cue)?.total, outer);
    const right = cues.map((cue) => ({ ...cue, ...changes.get(cue) }));
    assert.equal(updateAllGroupDurations(right).size, 0, 'nothing more to change');
  }
});

test('a loop stays inside the media and never becomes too short', () => {
  const cases: [cue: Partial<Cue>, range: LoopRange | null][] = [
    [{ loopMode: 'Off' }, null],
    [{ loopMode: 'Count' }, { loopIn: 0, loopOut: 10 }],
    [
      { loop: true, loopIn: '2', loopOut: '90' },
      { loopIn: 2, loopOut: 10 },
    ],
    [
      { loop: true, loopIn: '5', loopOut: '4' },
      { loopIn: 5, loopOut: 10 },
    ],
    [
      { loop: true, loopIn: '12' },
      { loopIn: 9.95, loopOut: 10 },
    ],
    [
      { loop: true, duration: '', loopIn: '1' },
      { loopIn: 1, loopOut: Number.POSITIVE_INFINITY },
    ],
  ];
  for (const [fields, range] of cases) {
    assert.deepEqual(getCueLoopRange(cueOf({ type: 'Audio', duration: '10', ...fields })), range);
  }
  assert.equal(getCueLoopRange(cueOf({ type: 'Audio', loop: true }), { loopReleased: true }), null);
});
