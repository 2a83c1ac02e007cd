import assert from 'node:assert/strict';
import { beforeEach, test } from 'node:test';
import { setImmediate as otherWorkDone } from 'node:timers/promises';
import { openShow } from '../../../test/support/run-show';
import type { PageBridge } from '../../bridge/page-bridge';
import type { Cue } from '../show-model';
import { createMedia } from './create';
import type { Media } from './index';

let media: Media;
let cue: Cue;
let isSaved: () => boolean;
/** Answers the inspection of a file: how many seconds it has, or none when it can't be read. */
let answer: Record<string, (seconds?: number) => Promise<void>>;

beforeEach(() => {
  answer = {};
  const inspectMedia = (path: string) =>
    new Promise((resolve) => {
      answer[path] = async (durationSeconds) => {
        resolve(
          durationSeconds === undefined
            ? { ok: false, error: 'unreadable' }
            : { ok: true, durationSeconds, audio: { present: true } },
        );
        await otherWorkDone();
      };
    });
  const show = openShow({ cues: [{ number: '1', type: 'Audio', file: '/song.wav' }] });
  cue = show.cue('1');
  isSaved = () => show.services.show.file.saved;
  media = createMedia({ ...show.services, bridge: { inspectMedia } as unknown as PageBridge });
});

test('a cue is as long as the file that it has now, whichever answer comes last', async () => {
  media.setCueSourceAndAnalyze(cue, '/old.wav');
  media.setCueSourceAndAnalyze(cue, '/new.wav');
  await answer['/new.wav']?.(90.4);
  await answer['/old.wav']?.(5);
  assert.equal(cue.durationSeconds, 90.4);
  assert.equal(cue.duration, '01:30');
  assert.equal(media.resolveCueEmbeddedAudioState(cue), true);

  await media.setCueSourceAndAnalyze(cue, '');
  assert.equal(cue.durationSeconds, 90.4, 'without a file');

  media.setCueSourceAndAnalyze(cue, '/broken.wav');
  await answer['/broken.wav']?.();
  assert.equal(cue.durationSeconds, undefined, 'with a file that nobody can read');
  assert.equal(cue.duration, '00:00');
});

test('a look at the files leaves the show saved when nobody has changed it', async () => {
  media.updateCueDurationFromSource([cue], { unsaved: false });
  await answer['/song.wav']?.(8);
  assert.equal(cue.durationSeconds, 8);
  assert.ok(isSaved());
  media.updateCueDurationFromSource([cue]);
  await answer['/song.wav']?.(9);
  assert.ok(!isSaved());
});
