import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createHandClock } from '../../../../test/support/clock';
import type { Services } from '../../services';
import type { Cue } from '../../show-model';
import { watchCueFiles } from './watch-files';

test('files that are there are seldom looked at, until one has gone', async () => {
  const clock = createHandClock();
  const cues = Array.from({ length: 250 }, (_, i) => ({ type: 'Audio', file: `/${i}.wav` }) as Cue);
  let gone: string[] = [];
  let asked = 0;
  const bridge = {
    async lookAtFiles(files: string[]) {
      asked += 1;
      const there = { sizeBytes: 1, modifiedMs: 1 };
      return { ok: true, seen: files.map((file) => (gone.includes(file) ? 'missing' : there)) };
    },
  };
  const media = {
    updateCueDurationFromSource() {},
    updateWhenWrittenOver() {},
    isUnreadable: () => false,
  };
  const services = {
    bridge,
    clock,
    media,
    show: { lists: [{ cues }], visible: { selection: { current: null } } },
  } as unknown as Services;
  const isMissing = watchCueFiles(services, () => {});
  const missing = () => cues.filter(isMissing).length;

  await clock.move(100);
  assert.equal(asked, 3);
  await clock.move(60_000);
  assert.ok(asked <= 9, `${asked} questions in a minute`);

  // A stick is pulled out.
  gone = cues.map(({ file = '' }) => file);
  await clock.move(15_000);
  assert.equal(missing(), 250);
  gone = [];
  await clock.move(4000);
  assert.equal(missing(), 0);
});
