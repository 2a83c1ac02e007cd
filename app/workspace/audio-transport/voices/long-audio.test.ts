import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openShow } from '../../../../test/support/run-show';
import { PASS_RATE, toFrame } from '../../../morvane-core/sound/passes';
import type { MainDecoder, WantedSound } from '../preparation/main-decoder';
import { createLongAudio } from './long-audio';
import type { VoiceRequests } from './voice-requests';
import { change } from './voice-state';
import { CueVoice } from './voices';

test('a seek has only the sound of its new place fetched, unless enough of it is there', async () => {
  assert.deepEqual(await fetchForSeek(140), [140]);
  assert.deepEqual(await fetchForSeek(9.7), [9.7]);
  assert.deepEqual(await fetchForSeek(3), []);
});

test('what follows the beginning is fetched at once, and the sooner it is heard, the less of it', async () => {
  const { fetched, clock } = begin();
  await clock.move(1000);
  assert.deepEqual(fetched, [10, 20]);
});

async function fetchForSeek(seconds: number): Promise<number[]> {
  const { fetched, clock, voice, longAudio } = begin();
  voice.state = change(voice.state, { sought: true });
  await Promise.all([longAudio.bring(voice, voice.entryAt(seconds)), clock.move(150)]);
  return fetched;
}

/** A voice that has got the first ten seconds of its file, and stands at the beginning. */
function begin() {
  const cues = [{ number: '1', type: 'Audio', durationSeconds: 400 }];
  const { services, clock, cue } = openShow({ cues });
  services.playback.playCue(cue('1'));
  const active = services.playback.getActiveCue(cue('1')) ?? assert.fail();
  const voice = new CueVoice(active, 'wasapi', 1, clock.now());

  const fetched: number[] = [];
  let held = toFrame(10);
  const decoder = {
    async take({ range }: WantedSound) {
      await new Promise<void>((decoded) => clock.after(100, decoded));
      return { frameCount: toFrame(range?.seconds ?? 0), letGo() {} };
    },
  };
  const requests: Partial<VoiceRequests> = {
    place: async () => ({
      ...{ seconds: 0, duration: 10, stretch: 0, made: 0, turns: 0, through: false },
      held: [{ from: 0, to: held }],
      fileEnd: null,
    }),
    async append(_voice, { frameCount }, { from }) {
      fetched.push(from / PASS_RATE);
      if (from === held) held += frameCount;
    },
  };
  const longAudio = createLongAudio(
    services,
    decoder as unknown as MainDecoder,
    requests as VoiceRequests,
    () => {},
  );
  longAudio.feed(voice, {
    path: '',
    sampleRate: PASS_RATE,
    range: { startSeconds: 0, seconds: 10 },
  });
  return { fetched, clock, voice, longAudio };
}
