/*
 * Plays made-up sounds through a real `Mixer` and compares what comes out, sample by sample, with
 * what the frames of the sound foretell. Sounds that count their frames show which place is heard,
 * and constant ones show levels and fades, since any change in them comes from the mixer. `setUp`
 * gives a mixer whose `play` goes on where the last call stopped, so the expected numbers add up
 * over all calls before. After its blocks `play` also has the mixer tell its state, so `numbers`
 * is to be read after a `play`.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type Passes, WHOLE_FILE } from '../../../../morvane-core/sound/passes';
import { peakOf } from './loudness';
import { Mixer } from './mixer';
import type { Pcm } from './pcm-queue';
import { inReport, REPORT_LENGTH } from './voice-report';

const SECOND = 48_000;
const MS = SECOND / 1000;

/** Each frame holds its own number, so that a sample tells where it comes from. */
function counting(from: number, frames: number): Pcm {
  // Both sides carry the same number, so one side at level 1 gives it back as it is. Float32 holds
  // whole numbers exactly up to 2^24, far more than the frames used here.
  const samples = Float32Array.from({ length: 2 * frames }, (_, i) => from + Math.floor(i / 2));
  return { samples, channels: 2 };
}

const steady = (frames: number): Pcm => ({
  samples: new Float32Array(frames).fill(1),
  channels: 1,
});

const START = { from: 0, last: false, gain: 1, armed: false };
const newReport = () => new Float64Array(REPORT_LENGTH);

/** A mixer with one voice on output 1, and what that output plays. */
function setUp(pcm: Pcm, { armed = false } = {}) {
  const mixer = new Mixer();
  const numbers = new Float64Array(REPORT_LENGTH);
  const load = (id: string, sound: Pcm) => {
    mixer.load(id, { ...START, pcm: sound, armed, report: numbers });
    // Unless armed, the voice has been started by `load` already, but without levels it would wait
    // for up to half a second. With them set before the first block, it sounds from that block's
    // first frame.
    mixer.setLevels(id, [1], [], 0);
  };
  load('a', pcm);
  /** In blocks of a size that no ramp is a multiple of. */
  function play(frames: number): number[] {
    const heard: number[] = [];
    while (heard.length < frames) {
      const block = new Float32Array(Math.min(250, frames - heard.length));
      mixer.render(block, 1);
      heard.push(...block);
    }
    mixer.tell(mixer.state);
    return heard;
  }
  return { mixer, load, play, numbers };
}

const upTo = (to: number): Passes => ({ stretches: [{ from: 0, to, times: 1 }], again: null });

const range = (from: number, count: number) => Array.from({ length: count }, (_, i) => from + i);

test('sound that comes late is heard where it would be without the gap', () => {
  const { mixer, play, numbers } = setUp(counting(0, 1000));
  // Only 1000 frames are there, so the last 240 of them, 5 ms, fade out before the gap: 760 is the
  // first one that is not heard whole.
  assert.deepEqual(play(1100).slice(0, 760), range(0, 760));
  mixer.append('a', counting(1000, 1000), 1000, false, []);
  // The place moved on through the gap to 1100. The first 300 frames are left out because the
  // sound fades in there, and 1100 + 300 = 1400.
  assert.deepEqual(play(400).slice(300), range(1400, 100));
  mixer.setPasses('a', { stretches: [{ from: 0, to: null, times: 2 }], again: null }, null, 1);
  play(700);
  // The file has ended long ago, and was to begin anew there.
  mixer.append('a', { samples: new Float32Array(0), channels: 2 }, 2000, true, []);
  // After 1100 + 400 + 700 frames the place is 2200. With the end now known to be 2000, that is
  // frame 200 of the second turn, and 300 frames later it is 500.
  assert.deepEqual(play(400).slice(300), range(500, 100));
  assert.equal(numbers[inReport.turns], 1);
});

test('sound breaks off and sets in without a click where some of it is missing', () => {
  // The fade before the gap begins at frame 760, so at 900 the sound comes in the middle of that
  // fade, and at 1100 when all is silent.
  for (const comesAfter of [900, 1100]) {
    const { mixer, play } = setUp(steady(1000));
    const before = play(comesAfter);
    mixer.append('a', steady(1000), 1000, false, []);
    const heard = [...before, ...play(500)];
    const steps = heard.map((sample, i) => Math.abs(sample - (heard[i - 1] ?? 1)));
    // A fade over 240 frames changes a sound of 1 by about 0.004 a frame, while a click would be a
    // far larger step.
    assert.ok(Math.max(...steps) < 0.01, `${comesAfter}: ${Math.max(...steps)}`);
    assert.deepEqual([heard[0], heard.at(-1)], [1, 1]);
  }
});

test('armed voices start on one frame, once all have their levels', () => {
  const { mixer, load, play } = setUp(steady(SECOND), { armed: true });
  const ids = range(0, 64).map(String);
  for (const id of ids) load(id, steady(SECOND));
  const late = { ...START, pcm: steady(SECOND), armed: true, report: newReport() };
  // Loaded without the helper, which would set levels: the start below has to wait for this one
  // voice.
  mixer.load('late', late);
  assert.deepEqual(new Set(play(100)), new Set([0]));
  mixer.start([...ids, 'late']);
  assert.deepEqual(new Set(play(100)), new Set([0]));
  mixer.setLevels('late', [1], [1], 960);
  // The 64 voices give 1 each, and the late one gives 2, as its single channel goes to this output
  // from both sides. Its ramp of 960 frames is not used, because it is still at rest.
  assert.deepEqual(new Set(play(100)), new Set([66]));
});

test('a new voice without levels of its own starts after half a second with those of its load', () => {
  const mixer = new Mixer();
  // Counting begins at 1, since a first frame of 0 could not be told from the silence before it.
  const load = { ...START, pcm: counting(1, 100), last: true, gain: 0.5 };
  mixer.load('a', { ...load, report: newReport() });
  const block = new Float32Array(2 * 600 * MS);
  mixer.render(block, 2);
  const first = block.findIndex((sample) => sample !== 0);
  // The wait is counted down by whole blocks and ends only at the start of one, so the voice may
  // begin somewhat after 24,000 frames.
  assert.ok(Math.abs(first / 2 - 500 * MS) <= 1024, `started at frame ${first / 2}`);
  assert.deepEqual([...block.subarray(first, first + 4)], [0.5, 0.5, 1, 1]);
});

test('a place beyond the sound that is held is heard once it has come', () => {
  const { mixer, play, numbers } = setUp(counting(0, 2 * SECOND), { armed: true });
  mixer.setPasses('a', WHOLE_FILE, 3 * SECOND, 7);
  mixer.start(['a']);
  assert.deepEqual(new Set(play(500)), new Set([0]));
  // The order counts as done although nothing can be heard at its place yet.
  assert.equal(numbers[inReport.order], 7);
  mixer.append('a', counting(2 * SECOND, 2 * SECOND), 2 * SECOND, true, []);
  // Started alone, the voice has stayed at its place during the 500 silent frames, and begins with
  // the very frame that was asked for.
  assert.deepEqual(play(100), range(3 * SECOND, 100));
});

test('a voice whose sound comes late is heard where those are that it was started with', () => {
  const { mixer, load, play } = setUp(counting(0, SECOND), { armed: true });
  load('late', counting(0, 1000));
  for (const id of ['a', 'late']) mixer.setPasses(id, WHOLE_FILE, 2000, 1);
  mixer.start(['a', 'late']);
  assert.deepEqual(play(500), range(2000, 500));
  mixer.append('late', counting(2000, 2000), 2000, false, []);
  // Voices started together keep pace, so the late one has to skip what it missed: 2000 + 500 +
  // 300 = 2800. Both then play the same number, which makes the sum twice as much. The frames
  // before that are left out for its fade in.
  assert.deepEqual(
    play(400).slice(300),
    range(2800, 100).map((sample) => 2 * sample),
  );
});

test('levels of a sounding voice and its breaks go on ramps, and nothing jumps', () => {
  // `frames` is how long the change may take, and `end` the level after it. A seek ends at 1
  // because the old place fades out while the new one fades in. The Out that comes at once is only
  // 10 frames away, too few for a fade without a jump, so the fade has to go on behind it.
  const cases: [what: string, act: (mixer: Mixer) => void, frames: number, end: number][] = [
    ['levels', (mixer) => mixer.setLevels('a', [0.5], [], 20 * MS), 20 * MS, 0.5],
    ['pause', (mixer) => mixer.pause('a'), 5 * MS, 0],
    ['removal', (mixer) => mixer.remove('a'), 5 * MS, 0],
    ['seek', (mixer) => mixer.setPasses('a', WHOLE_FILE, 10, 1), 5 * MS, 1],
    ['an Out that is over', (mixer) => mixer.setPasses('a', upTo(10), null, 1), 5 * MS, 0],
    [
      'an Out that comes at once',
      (mixer) => mixer.setPasses('a', upTo(SECOND / 10 + 10), null, 1),
      5 * MS,
      0,
    ],
    ['another sound', (mixer) => mixer.setEq('a', { enabled: true, gainDb: 6 }), 5 * MS, 1],
  ];
  for (const [what, act, frames, end] of cases) {
    const { mixer, play } = setUp(steady(SECOND));
    play(SECOND / 10);
    act(mixer);
    const heard = play(frames + 100);
    // The first sample is compared with 1, the level before the change, so that a jump right at
    // the start counts too.
    const steps = heard.map((sample, i) => Math.abs(sample - (heard[i - 1] ?? 1)));
    assert.ok(Math.max(...steps) < 0.01, `${what} jumps by ${Math.max(...steps)}`);
    assert.ok(Math.abs((heard[frames] ?? 0) - end) < 0.02, `${what} ends at ${heard[frames]}`);
  }
});

test('what breaks off fades out as it was treated', () => {
  const sines = Float32Array.from({ length: SECOND }, (_, i) => Math.sin(i / 40) + Math.sin(i / 3));
  const envelope: Passes['envelope'] = {
    keyframes: [{ percent: 0, gainDb: -12, interpolation: 'linear' }],
    frames: SECOND,
  };
  const treatments: [what: string, treat: (mixer: Mixer) => void][] = [
    ['equaliser', (mixer) => mixer.setEq('a', { enabled: true, frequency: 400, gainDb: 12 })],
    ['envelope', (mixer) => mixer.setPasses('a', { ...WHOLE_FILE, envelope }, null, 1)],
    ['levels', (mixer) => mixer.setLevels('a', [0.1], [], SECOND)],
  ];
  for (const [what, treat] of treatments) {
    // Two mixers get the same sound and treatment, and only the second one loses its voice. The
    // first thus shows what the fading sound must still be like beneath its fade.
    const [whole, broken] = [false, true].map((breaksOff) => {
      const { mixer, play } = setUp({ samples: sines, channels: 1 });
      play(1000);
      treat(mixer);
      play(1000);
      if (breaksOff) mixer.remove('a');
      return play(5 * MS);
    });
    for (const [i, sample] of whole?.entries() ?? []) {
      // A straight fade: whole at frame 0, half at frame 120, and nothing at 240. The ramp of the
      // levels has to run on meanwhile, or the two would drift apart.
      const faded = sample * (1 - i / (5 * MS));
      assert.ok(Math.abs((broken?.[i] ?? 0) - faded) < 1e-6, `${what}, frame ${i}`);
    }
  }
});

test('a band that moves from the treble to the bass makes no thump, also during a pause', () => {
  // A wave of 5 samples is 9600 Hz, right where the band lies at first, so the filter is full of
  // boosted sound when it moves.
  const treble = range(0, SECOND).map((i) => 0.1 * Math.sin((2 * Math.PI * i) / 5));
  for (const isPaused of [false, true]) {
    const { mixer, play } = setUp({ samples: Float32Array.from(treble), channels: 1 });
    mixer.setEq('a', { enabled: true, frequency: 9600, gainDb: 12, q: 1 });
    const before = Math.max(...play(SECOND / 2));
    if (isPaused) {
      mixer.pause('a');
      play(5 * MS);
    }
    mixer.setEq('a', { enabled: true, frequency: 50, gainDb: 12, q: 1 });
    // Does nothing to a voice that is running, so both cases can share it.
    mixer.start(['a']);
    const loudest = Math.max(...play(SECOND / 4));
    assert.ok(loudest <= before, `${loudest} after ${before}, paused: ${isPaused}`);
  }
});

test('a paused voice comes back gently at the frame where it stopped', () => {
  const { mixer, play, numbers } = setUp(counting(1, SECOND));
  play(1000);
  mixer.pause('a');
  play(1000);
  // Frame 1000 holds the number 1001. The fade after the pause does not move the place, so 1000 is
  // reported and nothing is skipped on return.
  assert.equal(numbers[inReport.frame], 1000);
  mixer.start(['a']);
  const heard = play(5 * MS + 10);
  assert.equal(heard[0], 0);
  // The fade in takes 240 frames, during which the sound moves on: 1001 + 240 = 1241 is the first
  // number heard whole.
  assert.deepEqual(heard.slice(5 * MS), range(1001 + 5 * MS, 10));
});

test('another load keeps the levels, but a gain of 0 silences it until the next ones', () => {
  const { mixer, play, numbers } = setUp(steady(SECOND));
  mixer.setLevels('a', [0.25], [], 0);
  mixer.load('a', { ...START, pcm: steady(SECOND), report: numbers });
  // The voice has not been heard yet, so nothing fades, and the level is 0.25 from the first frame
  // although the load has a gain of 1.
  assert.deepEqual(new Set(play(100)), new Set([0.25]));
  mixer.load('a', { ...START, pcm: counting(1, SECOND), gain: 0, report: numbers });
  // Lets the sound that was replaced fade out, so that the silence of the new one can be seen.
  play(5 * MS);
  assert.deepEqual(new Set(play(100)), new Set([0]));
  mixer.setLevels('a', [1], [], 20 * MS);
  // The new sound has stood still at its first frame during the silence. It sets in at full level,
  // since the ramp is only for voices that sound.
  assert.deepEqual(play(3), [1, 2, 3]);
});

test('stretches follow each other on the frame, as often as they say', () => {
  const whole = counting(0, 1000);
  // Frame 760 is still whole, and frame 880 is heard as 440. Rounded to Float32, as the mixer's
  // output is.
  const fade = range(0, 240).map((i) => Math.fround((760 + i) * ((240 - i) / 240)));
  const marked = {
    stretches: [
      { from: 100, to: 103, times: 3 },
      { from: 103, to: 105, times: 1 },
    ],
  };
  // `again` is the index of the stretch to go on with after the last one. In the last case no
  // stretch has a frame to play, and yet each goes on for ever: the mixer must give silence and
  // not search without end.
  const heard: [what: string, passes: Passes, frame: number, sound: number[]][] = [
    [
      'counted, then over and over',
      { ...marked, again: 0 },
      0,
      [100, 101, 102, 100, 101, 102, 100, 101, 102, 103, 104, 100, 101, 102, 100, 101],
    ],
    [
      "the file's own end comes without a fade",
      { stretches: [{ from: 10, to: 1000, times: 1 }], again: null },
      990,
      [990, 991, 992, 993, 994, 995, 996, 997, 998, 999, 0, 0],
    ],
    [
      'stretches behind the end of the file are passed by, endless ones too',
      {
        stretches: [
          { from: 998, to: 1100, times: 2 },
          { from: 1100, to: 1200, times: null },
        ],
        again: 0,
      },
      998,
      [998, 999, 998, 999, 998, 999, 998],
    ],
    [
      'a picture that is longer has silence with it',
      { stretches: [{ from: 998, to: 1002, times: 1 }], again: 0, padded: true },
      998,
      [998, 999, 0, 0, 998, 999, 0, 0, 998],
    ],
    [
      'nothing to be heard at all',
      { stretches: [{ from: 5000, to: 6000, times: null }], again: 0 },
      5000,
      [0, 0, 0],
    ],
  ];
  for (const [what, passes, frame, sound] of heard) {
    const { mixer, play } = setUp(whole, { armed: true });
    // An empty last piece tells that the file ends at 1000, without adding any sound.
    mixer.append('a', { samples: new Float32Array(0), channels: 2 }, 1000, true, []);
    mixer.setPasses('a', passes, frame, 1);
    mixer.start(['a']);
    assert.deepEqual(play(sound.length), sound, what);
  }
  const { mixer, play, numbers } = setUp(whole, { armed: true });
  mixer.setPasses('a', { stretches: [{ from: 750, to: 1000, times: 1 }], again: null }, 0, 1);
  mixer.start(['a']);
  // Here nobody has told where the file ends, so 1000 is a cut and gets a fade: 10 whole frames,
  // 240 that fade, then 50 of silence.
  assert.deepEqual(play(300), [...range(750, 10), ...fade, ...new Array(50).fill(0)]);
  assert.equal(numbers[inReport.ended], 1);
});

test('other passes take over without a break, as far as the place is still heard', () => {
  const loop = { stretches: [{ from: 0, to: 1000, times: null }], again: null };
  const cases: [what: string, passes: Passes, sound: number[]][] = [
    [
      'let go',
      {
        stretches: [
          { from: 0, to: 900, times: 1 },
          { from: 900, to: null, times: 1 },
        ],
        again: null,
      },
      range(600, 500),
    ],
    [
      'a shorter one',
      { stretches: [{ from: 0, to: 602, times: null }], again: null },
      [600, 601, 0, 1],
    ],
  ];
  for (const [what, passes, sound] of cases) {
    const { mixer, play } = setUp(counting(0, SECOND), { armed: true });
    mixer.setPasses('a', loop, 0, 1);
    mixer.start(['a']);
    // 1600 frames in a loop of 1000 lead to frame 600 of the second turn, which both new passes
    // still contain.
    play(1600);
    mixer.setPasses('a', passes, null, 2);
    assert.deepEqual(play(sound.length), sound, what);
  }
});

test('an envelope is heard at its places, after each turn and jump, and an edit is no click', () => {
  const lineFrom = (gainDb: number): Passes => ({
    stretches: [{ from: 0, to: 1000 * MS, times: null }],
    again: null,
    envelope: {
      keyframes: [
        { percent: 0, gainDb, interpolation: 'linear' },
        { percent: 50, gainDb: 0, interpolation: 'linear' },
      ],
      frames: 1000 * MS,
    },
  });
  const { mixer, play } = setUp(steady(SECOND), { armed: true });
  mixer.setPasses('a', lineFrom(-40), 0, 1);
  mixer.start(['a']);
  // Plays one frame more than the time says, so that the last sample lies at the end of that time
  // and not just before it.
  const dbAfter = (ms: number) => 20 * Math.log10(play(ms * MS + 1).at(-1) ?? 0);
  const isAbout = (db: number, wanted: number, what: string) =>
    assert.ok(Math.abs(db - wanted) < 0.1, `${what}: ${db} dB, not ${wanted}`);
  isAbout(dbAfter(0), -40, 'the first sample');
  isAbout(dbAfter(250), -20, 'half of the way');
  isAbout(dbAfter(700), 0, 'the end');
  isAbout(dbAfter(50), -40, 'the next turn');
  mixer.setPasses('a', lineFrom(-40), 0.75 * SECOND, 2);
  isAbout(dbAfter(5), 0, 'a jump');
  mixer.setPasses('a', lineFrom(-40), 0.25 * SECOND, 3);
  // The place is now 255 ms, and the line rises by 40 dB in 500 ms: -40 + 40 * 255 / 500 = -19.6.
  // The 5 ms also let the crossfade of the jump end.
  isAbout(dbAfter(5), -19.6, 'a jump back');
  mixer.setPasses('a', lineFrom(-10), null, 4);
  const heard = play(5 * MS + 1);
  const steps = heard.map((sample, i) => Math.abs(sample - (heard[i - 1] ?? sample)));
  assert.ok(Math.max(...steps) < 0.01, `an edit jumps by ${Math.max(...steps)}`);
  // Another 5 ms on, at 260 ms, the new line is at -10 + 10 * 260 / 500 = -4.8, so the change from
  // the old line is complete.
  isAbout(20 * Math.log10(heard.at(-1) ?? 0), -4.8, 'an edit');
});

test('the meters show the last 50 ms', () => {
  const { mixer, play } = setUp(steady(1000));
  play(1000);
  assert.equal(peakOf(mixer.state.heard, 0), 1);
  // All the sound there was has been played, so these 61 ms are silent and push the loud frames
  // out of the meter.
  play(61 * MS);
  assert.equal(peakOf(mixer.state.heard, 0), 0);
});
