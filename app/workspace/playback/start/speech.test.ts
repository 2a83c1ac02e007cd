import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { HandClock } from '../../../../test/support/clock';
import { assertNothingLeft, runShow, type Step } from '../../../../test/support/run-show';

class Utterance {
  left: number;
  onend = () => {};
  constructor(readonly text: string) {
    this.left = text.length * 1000;
  }
}

/** Speaks as a page does, one text after the other, and takes a second for each letter. */
function createVoice(clock: HandClock) {
  const begin = clock.now();
  const heard: string[] = [];
  let queue: Utterance[] = [];
  let isPaused = false;
  let hush: (() => void) | null = null;

  function speakOn(): void {
    const [spoken] = queue;
    if (isPaused || hush || !spoken) return;
    const since = clock.now();
    const stopEnd = clock.after(spoken.left, () => {
      hush?.();
      queue.shift();
      spoken.onend();
      speakOn();
    });
    hush = () => {
      stopEnd();
      hush = null;
      spoken.left -= clock.now() - since;
      heard.push(`${spoken.text} ${(since - begin) / 1000}–${(clock.now() - begin) / 1000}`);
    };
  }

  return {
    heard,
    speak(utterance: Utterance) {
      queue.push(utterance);
      speakOn();
    },
    cancel() {
      hush?.();
      queue = [];
    },
    pause() {
      hush?.();
      isPaused = true;
    },
    resume() {
      isPaused = false;
      speakOn();
    },
  };
}

test('a paused cue says nothing, whatever else is spoken', async () => {
  const cues = ['aaaaa', 'bbb'].map((text, at) => ({ number: `${at + 1}`, type: 'TTS', text }));
  const cases: [what: string, steps: Step[], heard: string[]][] = [
    [
      'another one starts, and it is resumed meanwhile',
      [
        [2, 'pause', '1'],
        [3, 'go', '2'],
        [4, 'resume', '1'],
      ],
      ['aaaaa 0–2', 'bbb 3–6', 'aaaaa 6–11'],
    ],
    [
      'it waits for its turn',
      [
        [1, 'go', '2'],
        [2, 'pause', '2'],
        [9, 'resume', '2'],
      ],
      ['aaaaa 0–5', 'bbb 9–12'],
    ],
    [
      'all are paused',
      [
        [1, 'go', '2'],
        [2, 'pause'],
        [4, 'resume'],
      ],
      ['aaaaa 0–2', 'aaaaa 4–7', 'bbb 7–10'],
    ],
    [
      'all are paused, and one is stopped',
      [
        [1, 'go', '2'],
        [2, 'pause'],
        [3, 'cut', '1'],
        [5, 'resume'],
      ],
      ['aaaaa 0–2', 'bbb 5–8'],
    ],
    [
      'it is stopped before another one starts',
      [
        [2, 'pause'],
        [3, 'cut', '1'],
        [4, 'go', '2'],
      ],
      ['aaaaa 0–2', 'bbb 4–7'],
    ],
  ];
  for (const [what, steps, heard] of cases) {
    let voice: ReturnType<typeof createVoice> | undefined;
    const listen: Step = [
      0,
      ({ clock }) => {
        voice = createVoice(clock);
        Object.assign(globalThis, {
          speechSynthesis: voice,
          SpeechSynthesisUtterance: Utterance,
        });
      },
    ];
    const show = await runShow({ cues, steps: [listen, [0, 'go', '1'], ...steps] });
    assert.deepEqual(voice?.heard, heard, what);
    assertNothingLeft(show, what);
  }
});
