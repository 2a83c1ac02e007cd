import assert from 'node:assert/strict';
import { test } from 'node:test';
import { whyLeftOut } from './left-out';

test('each reason for which files become no cues is named once', () => {
  const files = ['Song.MP3', 'stage.jpg', 'call.opus', 'plan.pdf', 'Lobby.M4B', 'notes', 'a.wv'];
  assert.deepEqual(whyLeftOut(files), [
    'Still pictures can’t be shown: stage.jpg',
    'Add a cue, then choose its file: call.opus (and 2 more)',
    'No sound or film: plan.pdf (and 1 more)',
  ]);
});
