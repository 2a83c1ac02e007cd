/*
 * Drives the media of an opened show through a bridge whose inspections stay open until a test
 * answers them, and checks which length, points and log lines the cue ends up with. A test first
 * calls a method of `media`, often without awaiting it, and then awaits `answer[path]` with the
 * seconds and the size that the file is to have. An entry in `answer` exists only once the file
 * was asked for, so the order matters. The size and the time of the hand-moved clock make up the
 * identity by which a file is known again.
 */
import assert from 'node:assert/strict';
import { resolveObjectURL } from 'node:buffer';
import { beforeEach, test } from 'node:test';
import { setImmediate as otherWorkDone } from 'node:timers/promises';
import type { HandClock } from '../../../test/support/clock';
import { openShow } from '../../../test/support/run-show';
import type { PageBridge } from '../../bridge/page-bridge';
import { type GainKeyframe, keyframesOf } from '../../morvane-core/sound/gain-envelope';
import type { Playback } from '../playback';
import {
  type Cue,
  type CueFields,
  getCueEditorRuntimeModel,
  getCueLoopRange,
  mediaLengthFields,
  type ShowModel,
} from '../show-model';
import { createMedia } from './create';
import type { Media } from './index';

let media: Media;
let cue: Cue;
let model: ShowModel;
let file: () => ShowModel['file'];
let clock: HandClock;
let log: readonly string[];
let edit: (fields: CueFields) => void;
let measure: (seconds: number) => void;
let undo: () => void;
let playback: Playback;
/** Answers the inspection of a file: how many seconds it has, or none when it can't be read. */
let answer: Record<string, (seconds?: number, sizeBytes?: number) => Promise<void>>;
/** How many seconds the waveform of a file counts; a file without an entry has none. */
let counted: Record<string, number>;

beforeEach(() => {
  answer = {};
  counted = {};
  const levels = Object.fromEntries([256, 1024, 4096, 16384].map((peaks) => [peaks, [1]]));
  // A file without an entry in `counted` makes this reject, so its length rests on the inspection
  // alone.
  const readWaveformCache = async (path: string) => {
    const duration = counted[path] ?? assert.fail('It has no waveform.');
    const sourceIdentity = { sizeBytes: 1, modifiedMs: clock.now() };
    return { ok: true, hit: true, analysis: { version: 4, duration, levels }, sourceIdentity };
  };
  const inspectMedia = (path: string) =>
    new Promise((resolve) => {
      // Asking for the same path again replaces its entry, so an answer goes to the latest
      // request. Answering one request twice does nothing, as a promise resolves only once.
      answer[path] = async (durationSeconds, sizeBytes = 1) => {
        resolve(
          durationSeconds === undefined
            ? { ok: false, error: 'unreadable', code: 'FFPROBE_FAILED' }
            : {
                ok: true,
                durationSeconds,
                audio: { present: true },
                sourceIdentity: { sizeBytes, modifiedMs: clock.now() },
              },
        );
        // Promise callbacks run before this turn of the event loop comes, so what follows from the
        // answer has reached the cue when a test goes on.
        await otherWorkDone();
      };
    });
  const show = openShow({ cues: [{ number: '1', type: 'Audio', file: '/song.wav' }] });
  ({ clock, log } = show);
  ({ playback } = show.services);
  model = show.services.show;
  edit = (fields) => model.edit({ undo: 'Edit' }, (write) => write.cue(cue, fields));
  // Writes a length past `media`, as other parts of the program may do while an inspection is
  // still open.
  measure = (seconds) => {
    const fields = mediaLengthFields(cue, seconds) ?? {};
    model.edit({ unsaved: false }, (write) => write.cue(cue, fields));
  };
  undo = model.undoCueEdit;
  cue = show.cue('1');
  file = () => show.services.show.file;
  // Only these two requests have an answer here. `lookAtFiles` is not among them, so the tests
  // hand `updateWhenWrittenOver` what was seen.
  media = createMedia({
    ...show.services,
    bridge: { inspectMedia, readWaveformCache } as unknown as PageBridge,
  });
});

test('a cue is as long as the file that it has now, whichever answer comes last', async () => {
  media.setCueSourceAndAnalyze(cue, '/old.wav');
  media.setCueSourceAndAnalyze(cue, '/new.wav');
  await answer['/new.wav']?.(90.4);
  // By now the cue has another source than the one this analysis began with, so its 5 seconds are
  // dropped.
  await answer['/old.wav']?.(5);
  assert.equal(cue.durationSeconds, 90.4);
  assert.equal(cue.duration, '01:30');
  assert.equal(media.resolveCueEmbeddedAudioState(cue), true);

  // An empty path skips `forgetLength`, and there is no file to inspect, so this call can be
  // awaited without an answer.
  await media.setCueSourceAndAnalyze(cue, '');
  assert.equal(cue.durationSeconds, 90.4, 'without a file');

  media.setCueSourceAndAnalyze(cue, '/broken.wav');
  await answer['/broken.wav']?.();
  assert.equal(cue.durationSeconds, undefined, 'with a file that nobody can read');
  assert.equal(cue.duration, '00:00');
});

test('undo brings back the last file as it was, also one that only the page has', async () => {
  const fileBlob = new Blob(['sound']);
  edit({ file: 'rain.wav', fileBlob, fileObjectUrl: URL.createObjectURL(fileBlob) });
  // JSON leaves out fields that are undefined, so a field that undo sets back to undefined counts
  // the same as one that was never there.
  const before = JSON.stringify(cue);
  media.setCueSourceAndAnalyze(cue, '/new.wav');
  await answer['/new.wav']?.(90.4);
  assert.equal(cue.durationSeconds, 90.4);
  undo();
  assert.equal(JSON.stringify(cue), before);
  // A revoked address would resolve to undefined: choosing a new file must leave the last one's
  // address alive.
  assert.ok(resolveObjectURL(cue.fileObjectUrl ?? ''));
});

test('what is measured is no change of the show', async () => {
  media.updateCueDurationFromSource([cue]);
  await answer['/song.wav']?.(8);
  assert.deepEqual([cue.durationSeconds, file().saved], [8, true]);

  media.setCueSourceAndAnalyze(cue, '/new.wav');
  // Taken after the operator's edit, which makes the show unsaved, and before the answer: the
  // measured length must not raise `changes` any further.
  const { changes, saved } = file();
  await answer['/new.wav']?.(9);
  assert.deepEqual([cue.durationSeconds, saved, file().changes], [9, false, changes]);
});

test('what plays keeps the length that its file had at GO, and is read anew when it is over', async () => {
  measure(60);
  playback.playCue(cue);
  await clock.move(1000);
  const lookAgain = async () => {
    media.updateWhenWrittenOver(cue, { sizeBytes: 2, modifiedMs: 2 });
    media.updateCueDurationFromSource([cue]);
    await otherWorkDone();
    // While the cue plays, neither call above asks for the file. There is no entry then, and `?.`
    // passes over it.
    await answer['/song.wav']?.(3, 2);
    return cue.durationSeconds;
  };
  assert.equal(await lookAgain(), 60);
  playback.stopAll();
  // The length is kept during 'stopping' as well, so the clock has to move on until the stop is
  // over.
  await clock.move(1000);
  assert.equal(await lookAgain(), 3);
});

test('a file that was written over is read anew, told when it is another one, and may be broken', async () => {
  const lookAgain = async (sizeBytes: number, seconds?: number) => {
    const asked = Object.keys(answer).length;
    media.updateWhenWrittenOver(cue, { sizeBytes, modifiedMs: clock.now() });
    await otherWorkDone();
    const isRead = Object.keys(answer).length > asked;
    await answer['/song.wav']?.(seconds, sizeBytes);
    // Emptied so that the next reading of the same path adds a key again; otherwise `isRead` could
    // not tell it from none.
    answer = {};
    return [isRead, cue.durationSeconds, media.isUnreadable(cue)];
  };
  assert.deepEqual(await lookAgain(1, 60), [true, 60, false]);
  assert.deepEqual(await lookAgain(1, 50), [false, 60, false], 'the same');
  assert.deepEqual(await lookAgain(2, 158), [true, 158, false]);
  assert.ok(log.includes('Cue 1: song.wav is another file now, 02:38 in place of 01:00'));
  // A failed reading writes nothing to the cue: the 158 seconds stay, and only `isUnreadable`
  // changes.
  assert.deepEqual(await lookAgain(3), [true, 158, true], 'half copied');
  // The cue still holds the identity of the last good file, so this one looks changed again. It
  // isn't read a second time because `readAnew` remembers what it saw last, even when that could
  // not be measured.
  assert.deepEqual(await lookAgain(3), [false, 158, true]);
  assert.deepEqual(await lookAgain(4, 158), [true, 158, false]);
  assert.ok(log.includes('Cue 1: song.wav is another file now'), 'of the same length');
});

test('songs that can’t be read leave one line, and those of a show that was left aren’t read', async () => {
  const open = (name: string, count: number) => {
    const files = Array.from({ length: count }, (_, i) => `/${name} ${i}`);
    const cues = files.map((file): Cue => ({ ...cue, id: file, file }));
    model.edit({ unsaved: false }, (write) => write.rows(model.visible, cues));
    media.updateCueDurationFromSource(cues);
  };
  /** Answers whatever is asked, until the log has its lines. Returns which files that were. */
  const answerAll = async () => {
    // At most eight files are inspected at a time, so each round of answers lets the next ones in.
    // The loop ends when a round brings no new path; beginning at -1 makes it run at least once.
    for (let asked = -1; asked !== Object.keys(answer).length; ) {
      asked = Object.keys(answer).length;
      for (const path of Object.keys(answer)) await answer[path]?.();
    }
    await clock.move(5000);
    return Object.keys(answer);
  };
  open('one', 1);
  await answerAll();
  open('songs', 30);
  await answerAll();
  // Lines are written when no analysis is under way any more, so 30 failures share one. The
  // analysis throws before it gets to 'Media Inspector', which therefore adds no second line.
  assert.deepEqual(log, [
    'Unable to extract duration: /one 0: unreadable',
    'Unable to extract duration: /songs 0: unreadable (and 29 more)',
  ]);

  answer = {};
  open('left', 30);
  open('next', 1);
  const asked = await answerAll();
  // Eight files of 'left' were already asked for when 'next' replaced its rows. The other 22 find
  // that their cues have no home in the show and give up their turn without a request: 8 + 1 = 9.
  assert.deepEqual([asked.length, asked.at(-1)], [9, '/next 0'], 'eight at a time');
});

test('files on a silent drive hold up the others for a moment at most', async () => {
  const files = [...Array.from({ length: 16 }, (_, i) => `/silent/${i}`), '/song.wav'];
  const cues = files.map((file): Cue => ({ ...cue, id: file, file }));
  model.edit({ unsaved: false }, (write) => write.rows(model.visible, cues));
  media.updateCueDurationFromSource(cues);
  // Sixteen silent files fill the eight places twice, for 3000 ms each, so the song gets its turn
  // after about 6000 ms.
  await clock.move(10_000);
  await answer['/song.wav']?.(8);
  assert.equal(cues.at(-1)?.durationSeconds, 8);
});

test('points stay where they are when the same file comes from elsewhere', async () => {
  // What the file says of itself is wrong. Its sound was counted before the points were set.
  media.updateCueDurationFromSource([cue]);
  await answer['/song.wav']?.(572, 5000);
  edit({ ...mediaLengthFields(cue, 600), cueEditorMarkers: { in: 50, out: 100, markers: [] } });

  // Gives the next answer a later `modifiedMs`, while the size stays at 5000: the size is what
  // tells a copy from another sound.
  await clock.move(1000);
  media.updateCueDurationFromSource([cue]);
  await answer['/song.wav']?.(572, 5000);
  assert.equal(cue.durationSeconds, 600, 'a copy with another date');
  // This clears the cue's length, so the 600 seconds can only come from the copy that was made of
  // the cue before its source changed.
  media.setCueSourceAndAnalyze(cue, '/found/song.wav');
  await answer['/found/song.wav']?.(572, 5000);
  assert.equal(cue.durationSeconds, 600, 'found in another folder');
  media.updateCueDurationFromSource([cue]);
  await answer['/found/song.wav']?.(572, 4000);
  assert.equal(cue.durationSeconds, 572, 'another sound');
});

test('what was counted in a file goes before what that says; with points only when it is longer', async () => {
  const cueEditorMarkers = { in: 10, out: 100, markers: [] };
  // With points, a count of 60 does not shorten the 100 seconds that the file tells, while a count
  // of 100 replaces 60. Without points the count wins both times.
  const cases: [points: CueFields, said: number, counted: number, seconds: number][] = [
    [{ cueEditorMarkers }, 60, 100, 100],
    [{ cueEditorMarkers }, 100, 60, 100],
    [{}, 60, 100, 100],
    [{}, 100, 60, 60],
  ];
  for (const [i, [points, said, count, seconds]] of cases.entries()) {
    const path = `/${i}.mp3`;
    counted[path] = count;
    // With 30 seconds, an in point at 10 percent lies at second 3, where it must still be when the
    // file turns out to have 100.
    const before = { file: '/song.wav', durationSeconds: 30, mvmedia: undefined };
    edit({ ...before, cueEditorMarkers: undefined, ...points });
    for (const when of ['counted then', 'counted before']) {
      media.setCueSourceAndAnalyze(cue, path);
      await answer[path]?.(said);
      // The waveform is asked for only after the length was written, so its count needs another
      // turn to arrive.
      await otherWorkDone();
      assert.equal(cue.durationSeconds, seconds, `${path} ${when}`);
      if (points.cueEditorMarkers) assert.equal(getCueEditorRuntimeModel(cue)?.inSeconds, 3);
      edit(before);
    }
  }
});

test('points stay on their beat when a song is exported again with another length', async () => {
  const markers = [{ percent: 50, loopCount: 3 }];
  const keyframes = [20, 100].map((percent) => ({ percent, gainDb: -6 }) as GainKeyframe);
  const pointsAt = async (seconds: number) => {
    media.updateCueDurationFromSource([cue]);
    // The length serves as the size too, so each export counts as another file.
    await answer['/song.wav']?.(seconds, seconds);
    const model = getCueEditorRuntimeModel(cue);
    const gains = keyframesOf(cue).map(({ percent }) => (percent * seconds) / 100);
    return [model?.inSeconds, ...(model?.markers ?? []).map((one) => one.seconds), ...gains];
  };
  edit({
    ...mediaLengthFields(cue, 40),
    cueEditorMarkers: { in: 25, out: 100, markers },
    cueEditorGainEnvelope: { keyframes },
  });
  // In seconds the points lie at 10, 20, 8 and 40. With a length of 5, the in point falls back to
  // 0, the marker drops out, and both keyframes sit at the end.
  assert.deepEqual(await pointsAt(5), [0, 5, 5], 'it is still being written');
  // The short reading has not cost any point its place: 10, 20 and 8 are back. The last keyframe,
  // at 100 percent, moves along with the end.
  assert.deepEqual(await pointsAt(80), [10, 20, 8, 80], 'it is whole');
});

test('points stay on their beat with another file, whoever measures it first, and for undo', async () => {
  const points = (percent: number) => ({
    cueEditorMarkers: { in: percent, out: 100, markers: [] },
  });
  const inSeconds = () => getCueEditorRuntimeModel(cue)?.inSeconds;
  edit({ ...mediaLengthFields(cue, 30), ...points(10) });
  edit(points(20));
  media.setCueSourceAndAnalyze(cue, '/longer.wav');
  assert.equal(cue.pointsSeconds, 30, 'a show that is saved now knows it, too');
  // The next GO is prepared meanwhile.
  measure(70);
  // The in point was at 20 percent of 30 seconds, which is 6. Once it is converted to the new
  // length, `pointsSeconds` is gone, so the answer below must not convert it a second time.
  assert.deepEqual([inSeconds(), cue.pointsSeconds], [6, undefined]);
  await answer['/longer.wav']?.(70, 2);
  assert.equal(inSeconds(), 6);
  undo();
  assert.deepEqual([cue.durationSeconds, cue.cueEditorMarkers?.in], [30, 20], 'the old file');
  measure(70);
  // Takes back the edit from 10 to 20 percent. The older point was set for 30 seconds and comes
  // out at 3, not at 7, which would be 10 percent of the 70 measured since.
  undo();
  assert.equal(inSeconds(), 3, 'a dragged point of a file that was written over');
});

test('a loop over the whole file stays one when the file gets longer', async () => {
  const loopOutAfter = async (loopOut: string) => {
    edit({ ...mediaLengthFields(cue, 10), loop: true, loopOut });
    media.updateCueDurationFromSource([cue]);
    await answer['/song.wav']?.(12.5);
    return getCueLoopRange(cue)?.loopOut;
  };
  // The loop ends exactly where the file did, at 10 seconds, so it follows the new end. One that
  // ends at 8 stays there.
  assert.equal(await loopOutAfter('00:10.000'), 12.5);
  assert.equal(await loopOutAfter('00:08.000'), 8);
});
