/*
 * Checks when the voices let go of sound in shared memory, with a real mixer run on the test's own
 * thread, so that time passes only as fast as the test renders it.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { letGo, SampleMemory } from '../../../shared-samples';
import { Mixer } from '../mixer/mixer';
import { SAMPLE_RATE } from '../mixer/rate';
import { createVoices } from './held-voices';

// The shared second fills 0 to 1 s of both files. At 35 s `early` keeps what lies after 5 s and
// lets it go; at 30 s `late` still keeps everything from 0 s. At 32 s `late` keeps from 2 s, and
// its next append frees the memory.
test('shared sound is held until every voice that has it is 30 s past it and gets more', () => {
  const mixer = new Mixer();
  const voices = createVoices({
    call(...calls) {
      for (const [name, ...args] of calls) {
        (mixer[name] as (...args: unknown[]) => void)(...args);
      }
      // The voices read places from this report, so it has to be brought up to date after each
      // change.
      mixer.tell(mixer.state);
    },
    unavailable: () => null,
  });
  const play = (seconds: number) => {
    mixer.render(new Float32Array(seconds * SAMPLE_RATE), 1);
    mixer.tell(mixer.state);
  };
  const more = (id: string, seconds: number) => {
    const pcm = { samples: new Float32Array(seconds * SAMPLE_RATE), channels: 1 };
    assert.equal(voices.append(id, pcm, { last: false }), null);
  };
  const memory = new SampleMemory(4 * SAMPLE_RATE);
  const second = memory.take(SAMPLE_RATE);
  for (const id of ['early', 'late']) {
    voices.load(id, { samples: second, channels: 1 }, { gain: 1, armed: true, last: false });
    more(id, 40);
    voices.setLevels(id, [1], []);
  }
  letGo(second);

  voices.start(['early']);
  play(5);
  voices.start(['late']);
  play(30);
  for (const id of ['early', 'late']) more(id, 1);
  assert.equal(memory.isHeld, true);
  play(2);
  more('late', 1);
  assert.equal(memory.isHeld, false);
});
