import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openShow } from '../../../../test/support/run-show';
import { createFollowSound } from './follow-sound';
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
  /** A little slow, and for 0.7 s it stands still. */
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
