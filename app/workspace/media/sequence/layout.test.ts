/*
 * Holds the layout of the sequence panel to worked numbers: first the starts and lengths of blocks
 * in a show opened for each playback mode, then zoom steps, ruler ticks and page starts.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openShow, type ShowCue } from '../../../../test/support/run-show';
import {
  formatVisibleSpan,
  getPageStart,
  getSequence,
  getSequenceVisibleSeconds,
  getTicks,
  SEQUENCE_ZOOM_PRESETS,
  stepSequenceZoom,
} from './layout';

const audio = (number: string, seconds: number, fields?: object): ShowCue => ({
  number,
  type: 'Audio',
  durationSeconds: seconds,
  ...fields,
});

test('blocks stand where their cues are heard', () => {
  const children = [
    audio('1', 10, { postWait: '00:01' }),
    audio('2', 20, { preWait: '00:03', cueEditorMarkers: { in: 25, out: 50, markers: [] } }),
    audio('3', 0),
  ];
  // In a Playlist the waits and lengths add up: 2 for the group, then 2 + 10 + 1 + 3 = 16, then 16
  // + 5 = 21. In All, each cue adds only its own wait to the group's 2.
  const cases: [mode: 'Playlist' | 'All' | 'Random', starts: number[]][] = [
    ['Playlist', [2, 16, 21]],
    ['All', [2, 5, 2]],
  ];
  for (const [groupPlaybackMode, starts] of cases) {
    const group = { number: 'G', type: 'Group', preWait: '00:02', groupPlaybackMode, children };
    const { services, cue } = openShow({ cues: [group] });
    const { blocks, mode } = getSequence(cue('G'), services.show.visible.cues);
    assert.equal(mode, groupPlaybackMode);
    assert.deepEqual(
      blocks.map(({ start }) => start),
      starts,
    );
    // The second cue plays from 25 to 50 percent of its 20 seconds, which is 5. The third has no
    // length, and gets a block of 3.
    assert.deepEqual(
      blocks.map(({ seconds }) => seconds),
      [10, 5, 3],
    );
  }
});

test('the zoom goes through its presets, and the ruler and the pages follow it', () => {
  const spans = SEQUENCE_ZOOM_PRESETS.map(getSequenceVisibleSeconds).map(formatVisibleSpan);
  assert.deepEqual(spans, ['5 min', '2 min', '1 min', '30 sec', '10 sec', '5 sec']);
  assert.deepEqual(
    [stepSequenceZoom(10, -1), stepSequenceZoom(100, 1), stepSequenceZoom(600, 1)],
    [10, 300, 600],
  );
  // 31 ticks for 30 seconds: both ends have one. Those before 35 bear no text.
  const ticks = getTicks(31, 30);
  assert.deepEqual([ticks[0]?.seconds, ticks.length], [31, 31]);
  assert.deepEqual(ticks.find(({ text }) => text)?.text, '00:35.000');
  assert.equal(getPageStart(31, 30), 30);
});
