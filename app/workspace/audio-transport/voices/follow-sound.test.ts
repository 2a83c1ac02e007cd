import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openShow } from '../../../../test/support/run-show';
import { enter, PASS_RATE, toFrame } from '../../../morvane-core/sound/passes';
import { createFollowSound } from './follow-sound';
import type { LongAudio } from './long-audio';
import { createUpdatePasses } from './update-passes';
import type { VoiceRequests } from './voice-requests';
import { change } from './voice-state';
import { CueVoice } from './voices';

test('what has begun with a looping song stays with it, though its device has another clock and stood still', async () => {
  const loop = { loopEnabled: true, loopIn: '00:02', loopOut: '00:10' };
  const { services, clock, cue } = openShow({
    cues: [{ number: '1', type: 'Audio', durationSeconds: 12, ...loop }],
  });
  const { playback } = services;
  // The page is busy, so each look at the clock takes it a moment.
  const { now } = clock;
  let lost = 0;
  clock.now = () => {
    lost += 1;
    return now() + lost;
  };
  playback.playCue(cue('1'));
  const begin = clock.now();
  const active = playback.getActiveCue(cue('1')) ?? assert.fail();
  const voice = new CueVoice(active, 'wasapi', 1, begin);
  voice.state = change(voice.state, { begun: true });

  let back = 0;
  const { setClockBack } = playback;
  playback.setClockBack = (run, seconds) => {
    back += seconds;
    setClockBack(run, seconds);
  };
  const getPassed = () => (clock.now() - begin) / 1000;
  /** The device is a little slow, and stands still for 0.7 s. */
  const getPlayed = () => {
    const passed = getPassed();
    return 0.9999 * passed - Math.min(0.7, Math.max(0, passed - 501));
  };
  const getPlace = () => {
    const turns = Math.max(0, Math.floor((getPlayed() - 2) / 8));
    return { seconds: getPlayed() - 8 * turns, turns };
  };
  const followSound = createFollowSound(services, {
    async place() {
      await new Promise<void>((answered) => clock.after(3, answered));
      const place = getPlace();
      const stretch = Math.min(1, place.turns);
      return {
        ...place,
        stretch,
        made: 0,
        duration: 12,
        through: false,
        held: [],
        fileEnd: 576_000,
      };
    },
  });
  followSound(voice);
  for (let minute = 0; minute < 20; minute += 1) {
    await clock.move(61_234);
    assert.ok(Math.abs(playback.getMediaSeconds(active) - getPlace().seconds) < 0.05);
    assert.ok(Math.abs(getPassed() - back - getPlayed()) < 0.05, `${back} s after ${minute} min`);
  }
});

test('an edit of its points moves a song alone, and only when it jumps, however late the page hears of it', async () => {
  const media = { durationSeconds: 100, loopEnabled: true };
  const children = [
    { number: 'song', type: 'Audio', ...media },
    { number: 'film', type: 'Video', ...media },
  ];
  const { services, clock, cue } = openShow({
    cues: [{ number: 'G', type: 'Group', children }],
  });
  const { playback, show } = services;
  services.media.resolveCueEmbeddedAudioState = ({ type }) => type === 'Audio';
  playback.playCue(cue('G'));
  await clock.move(10_000);
  const runOf = (number: string) => playback.getActiveCue(cue(number)) ?? assert.fail();
  const voice = new CueVoice(runOf('song'), 'wasapi', 1, clock.now());
  voice.state = change(voice.state, { begun: true });

  let begin = clock.now() - 10_000;
  let turns = 0;
  const turnBack = (seconds: number) => {
    begin += 1000 * seconds;
    turns += 1;
  };
  const getPlayed = () => (clock.now() - begin) / 1000;
  /** Until then each answer takes long. */
  let busyUntil = 0;
  const answer = async <Answer>(work: () => Answer): Promise<Answer> => {
    const done = work();
    await new Promise<void>((answered) => clock.after(clock.now() < busyUntil ? 300 : 2, answered));
    return done;
  };
  const requests: Pick<VoiceRequests, 'place' | 'move'> = {
    place: () =>
      answer(() => {
        const at = { seconds: getPlayed(), duration: 100, stretch: 0, made: 0, turns };
        return { ...at, through: false, held: [], fileEnd: 100 * PASS_RATE };
      }),
    move: ([move]) =>
      answer(() => {
        const { frame } = enter(move?.passes ?? assert.fail(), toFrame(getPlayed()));
        begin = clock.now() - (1000 * frame) / PASS_RATE;
      }),
  };
  const followSound = createFollowSound(services, requests);
  const longAudio = { follow() {} } as unknown as LongAudio;
  const update = createUpdatePasses(services, requests as VoiceRequests, longAudio, followSound);
  followSound(voice);
  const film = runOf('film').mediaStartTime;
  assert.ok(film !== null);
  const edits = [
    ['Out behind the sound', 0, 90, 13],
    ['Out while the sound turns', 0, 80, 15],
    ['In past the sound', 50, 90, 52],
    ['Out past the sound', 20, 40, 22],
  ] as const;
  for (const [what, from, out, second] of edits) {
    busyUntil = clock.now() + 1500;
    show.edit({ undo: what }, (write) =>
      write.cue(cue('song'), { cueEditorMarkers: { in: from, out, markers: [] } }),
    );
    update(voice);
    if (what.endsWith('turns')) clock.after(100, () => turnBack(0.5));
    await clock.move(3000);
    assert.ok(Math.abs(getPlayed() - second) < 1, `${what}: ${getPlayed()}`);
    assert.ok(Math.abs(playback.getMediaSeconds(runOf('song')) - getPlayed()) < 0.02, what);
    assert.ok(Math.abs((runOf('film').mediaStartTime ?? 0) - film) < 20, what);
  }
});
