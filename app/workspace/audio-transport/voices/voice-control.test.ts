/*
 * Drives the voice modules with an operator's steps and compares what a simulated engine plays
 * with what playback's card shows. `openShowWithEngine` puts the voice control into the show's
 * transport, so steps taken on the show end as requests in the engine's queue, with sound from a
 * simulated decoder. Both answer late, by the same hand clock that the tests move. The random
 * tests draw steps and delays from one seeded `pick`, so orders overlap in ways that can be
 * repeated.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { HandClock } from '../../../../test/support/clock';
import { randomFrom } from '../../../../test/support/random';
import { openShow, type ShowCue, type Step, take } from '../../../../test/support/run-show';
import type { VoicePlace } from '../../../bridge/requests/passes';
import { PASS_RATE, type Range, toFrame } from '../../../morvane-core/sound/passes';
import type { ActiveCue } from '../../playback';
import type { OutputStream } from '../engines/output-stream';
import type { Holdings } from '../holdings';
import type { MainDecoder, PreparedSound } from '../preparation/main-decoder';
import { createFollowSound } from './follow-sound';
import { createLoadVoice } from './load-voice';
import { createLongAudio } from './long-audio';
import { createReadyVoice } from './ready-voice';
import { createUpdatePasses } from './update-passes';
import { createVoiceControl } from './voice-control';
import type { VoiceRequests } from './voice-requests';
import { type CueVoice, Voices } from './voices';

type Pick = ReturnType<typeof randomFrom>;

/** So long the decoder takes at most for a piece. */
const SLOWEST_MS = 1000;
/** The card counts on while its sound is decoded, which another cue's may hold up. In seconds. */
const LONGEST_SILENCE = (2 * SLOWEST_MS) / 1000 + 0.5;
/**
 * In seconds. The keys become cue numbers and file names, and the decoder tells a file's length by
 * whether its path contains `long`.
 */
const LENGTHS = { long: 200, short: 20 };
const SINGLE_CUES: ShowCue[] = Object.entries(LENGTHS).map(([number, durationSeconds]) => ({
  ...{ number, type: 'Audio', file: `/${number}.wav`, durationSeconds },
}));
/** A failure comes again with `SOAK_SEED` set to what was printed. */
const seed = Number(process.env.SOAK_SEED) || Date.now() % 1_000_000;

test(`however the operator jumps, the sound is where the card says (seed ${seed})`, async () => {
  const pick = randomFrom(seed);
  const { show, engine } = openShowWithEngine(pick);
  const { playback } = show.services;
  // Rounds share one show: what one leaves running or paused is where the next begins.
  for (let round = 0; round < 300; round += 1) {
    const steps = Array.from({ length: pick([2, 4, 8]) }, () => pickStep(pick));
    for (const step of steps) {
      take(show, step);
      // At most 300 ms pass between steps, while a piece may take 1000 ms to decode, so many steps
      // arrive before the former one is done.
      await show.clock.move(pick([0, 20, 45, 100, 300]));
    }
    // The slowest decoder is done by then.
    await show.clock.move(6000);
    // Drops each step's leading time, so that a failure names just the orders of its round.
    const told = steps.map(([, ...step]) => step.join(' ')).join(', ');
    assert.deepEqual(engine.astray, [], told);
    for (const run of playback.activeCues()) {
      const { plays, seconds } = engine.voices.get(run.cue.number) ?? assert.fail(told);
      assert.equal(plays, run.pausedAt === null, told);
      // A cue that was paused before it was heard goes to its place when it is to begin.
      if (run.phase === 'starting') continue;
      const off = seconds - playback.getMediaSeconds(run);
      assert.ok(Math.abs(off) < 0.1, `${told}: ${off.toFixed(2)} s beside the card`);
    }
  }
  playback.stopAll();
  await show.clock.move(1000);
  // A voice leaves the map when its queued `destroy` is answered, so the clock has to move first.
  assert.equal(engine.voices.size, 0);
});

test(`whatever one order moves stays on one frame (seed ${seed})`, async () => {
  const pick = randomFrom(seed);
  const stem = (number: string): ShowCue => ({
    ...{ number, type: 'Audio', file: `/${number}.wav`, durationSeconds: LENGTHS.long },
  });
  // A group within the group: its stems have to stay with the outer ones. The word `long` in each
  // name gives them all the same length in the decoder.
  const choir = {
    number: 'choir',
    type: 'Group',
    children: [stem('long alto'), stem('long bass')],
  };
  const { show, engine } = openShowWithEngine(pick, [
    { number: 'song', type: 'Group', children: [stem('long band'), choir, stem('long click')] },
  ]);
  for (let round = 0; round < 300; round += 1) {
    const steps = Array.from({ length: pick([1, 2, 4]) }, () =>
      pick<Step>([
        [0, 'go', 'song'],
        [0, 'pause', 'song'],
        [0, 'resume', 'song'],
        [0, 'pause'],
        [0, 'resume'],
        [0, 'seek', 'song', pick([0, 0.3, 0.45, 0.6, 0.9]) * LENGTHS.long],
      ]),
    );
    for (const step of steps) {
      take(show, step);
      await show.clock.move(pick([0, 20, 45, 100, 300, 2500]));
    }
    // Four stems are decoded one after the other, in up to 1000 ms each, so after 2500 ms a jump
    // may still lack some of its sound. The voices have to agree even then.
    await show.clock.move(pick([2500, 6000, 8000]));
    const told = steps.map(([, ...step]) => step.join(' ')).join(', ');
    // Compares whether a voice plays as well as its frame. An engine without voices passes too.
    const played = [...engine.voices.values()].map(({ frame, plays }) => `${plays} ${frame}`);
    assert.ok(new Set(played).size <= 1, `${told}: ${played}`);
  }
});

test('a cue ends with its last sound when its file is gone, and in time when its disk is slow', async () => {
  for (const error of ['It was not found.', 'PREPARED_AUDIO_NOT_READY']) {
    const { show, engine, unplug } = openShowWithEngine(randomFrom(seed));
    take(show, [0, 'go', 'long']);
    await show.clock.move(17_000);
    unplug(error);
    const { held, seconds } = engine.voices.get('long') ?? assert.fail();
    const soundEnd = Math.max(...held.map(({ to }) => to)) / PASS_RATE;
    // A missing file leaves what the engine holds, so the cue ends with the last held frame. With
    // the other error the cue keeps its full length: from 16.9 s, 183.1 s would be left.
    const left = (error.startsWith('It') ? soundEnd : LENGTHS.long) - seconds;
    const countRunning = () => show.services.playback.activeCues().length;
    await show.clock.move(1000 * left - 100);
    assert.equal(countRunning(), 1);
    // The check before came 100 ms ahead of the end, this one comes 200 ms after it.
    await show.clock.move(300);
    assert.equal(countRunning(), 0);
  }
});

test('a file that has become far longer than the show knows is played all the same', async () => {
  const { show, engine } = openShowWithEngine(randomFrom(seed));
  const { edit } = show.services.show;
  // The decoder still goes by 200 s for this path, so the show's 6 s are wrong on purpose.
  edit({ unsaved: false }, (write) => write.cue(show.cue('long'), { durationSeconds: 6 }));
  take(show, [0, 'go', 'long']);
  await show.clock.move(150_000);
  assert.ok((engine.voices.get('long')?.seconds ?? 0) > 140);
});

/**
 * Entries that stand twice are there to be drawn more often; `cut` stands once, so that cues live
 * long enough to be moved.
 */
function pickStep(pick: Pick): Step {
  const cue = pick(['long', 'long', 'short'] as const);
  // Places are shares of the length: 0.98 of the short cue is 19.6 s, so unless it is paused it
  // runs out while the round settles.
  const seconds = pick([0, 0.3, 0.45, 0.5, 0.65, 0.8, 0.98]) * LENGTHS[cue];
  return pick<Step>([
    [0, 'go', cue],
    [0, 'go', cue],
    [0, 'pause', cue],
    [0, 'resume', cue],
    [0, 'resume', cue],
    [0, 'seek', cue, seconds],
    [0, 'seek', cue, seconds],
    [0, 'cut', cue],
  ]);
}

/** Running cues sound through an engine and a decoder that take their time. */
function openShowWithEngine(pick: Pick, cues = SINGLE_CUES) {
  const show = openShow({ cues });
  const { services, clock } = show;
  const done = async () => {};
  Object.assign(services.bridge, {
    resetNativeAudioSequentialStream: done,
    setNativeWasapiAuthorityReady: done,
    reportPlaybackStartupLatency: done,
  });
  // Keeps the lengths that a test has set, right or wrong.
  services.media.updateCueDurationFromSource = done;
  const voices = new Voices();
  const engine = createEngine(clock, pick, services.playback.getMediaSeconds);
  const { requests } = engine;
  const { unplug, ...decoder } = createDecoder(clock, pick);
  const stream = { engine: 'wasapi', sampleRate: PASS_RATE, device: null, join: done };
  const followSound = createFollowSound(services, requests);
  const longAudio = createLongAudio(services, decoder, requests, followSound);
  const updatePasses = createUpdatePasses(services, requests, longAudio, followSound);
  const parts = {
    stream: stream as unknown as OutputStream,
    ...{ voices, requests, longAudio, followSound, updatePasses },
  };
  // These cues have paths, so the page's cache must not be asked. `isWhole` agrees to each whole
  // sound that is offered.
  const readyVoice = createReadyVoice(services, {
    ...parts,
    decoder,
    decodeCache: { get: () => assert.fail(), clear: () => {} },
    loadVoice: createLoadVoice(services, requests, longAudio),
    aheadOfGo: { isForcedBounded: () => false, isWhole: () => true },
  });
  // Has to come before the first step, since playback reaches these voices through the transport's
  // methods.
  Object.assign(services.transport, createVoiceControl(services, { ...parts, readyVoice }));
  return { show, engine, unplug };
}

/** What an engine holds for a voice. It plays on by the clock, whether or not its sound is there. */
class Playing {
  held: readonly Range[] = [];
  fileEnd: number | null = null;
  plays = false;
  #frame = 0;
  #since = 0;

  constructor(private readonly clock: HandClock) {}

  /**
   * The place at the last mark plus the time played since, held at the file's end once that is
   * known. Marked at 10 s and playing for 2.5 s, it gives the frame of 12.5 s.
   */
  get frame(): number {
    const played = this.plays ? toFrame((this.clock.now() - this.#since) / 1000) : 0;
    return Math.min(this.#frame + played, this.fileEnd ?? Number.POSITIVE_INFINITY);
  }

  get seconds(): number {
    return this.frame / PASS_RATE;
  }

  /**
   * Has to be called before `plays` changes: otherwise a pause would fall back to the last mark,
   * and a start would count the silence as played.
   */
  goOnFrom(frame: number): void {
    this.#frame = frame;
    this.#since = this.clock.now();
  }
}

function createEngine(clock: HandClock, pick: Pick, getCardSeconds: (active: ActiveCue) => number) {
  const voices = new Map<string, Playing>();
  /** Voices that began to sound at another place than the card's. */
  const astray: string[] = [];
  let latest = 0;

  /** Carries out what it is asked in that order, and answers later. */
  function answer<Answer>(work: () => Answer): Promise<Answer> {
    // Never earlier than the answer before: if that is due at 140 ms, a request at 105 ms with a
    // delay of 1 ms waits until 140 ms too.
    latest = Math.max(latest, clock.now() + pick([0, 1, 5, 40]));
    return new Promise<void>((resolve) => clock.after(latest - clock.now(), resolve)).then(work);
  }
  // Does all voices in one go at one clock time, which is what keeps them on one frame. Each is
  // marked where it stands before `work` may change `plays`; a voice that isn't loaded is passed
  // over.
  function order(ordered: readonly CueVoice[], work: (playing: Playing, voice: CueVoice) => void) {
    return answer(() => {
      for (const voice of ordered) {
        const playing = voices.get(voice.active.cue.number);
        playing?.goOnFrom(playing.frame);
        if (playing) work(playing, voice);
      }
    });
  }
  function add(voice: Playing, from: number, frames: number): void {
    // A new array, so that a place already told keeps the ranges it was told with.
    voice.held = [...voice.held, { from, to: from + frames }];
  }

  function begin(playing: Playing, expected: number): void {
    playing.plays = true;
    const off = Math.abs(playing.seconds - expected);
    // The limit is 2 * 1000 / 1000 + 0.5 = 2.5 s. It is noted here and asserted by the test, as
    // the engine's work runs apart from the step that caused it.
    if (off > LONGEST_SILENCE) astray.push(`${playing.seconds} for ${expected}`);
  }

  const requests: VoiceRequests = {
    load: ({ active }, { frameCount }, { from, last }) =>
      answer(() => {
        const voice = new Playing(clock);
        voices.set(active.cue.number, voice);
        add(voice, from, frameCount);
        if (last) voice.fileEnd = from + frameCount;
        voice.goOnFrom(from);
      }),
    append: (voice, { frameCount }, { from, last }) =>
      order([voice], (playing) => {
        add(playing, from, frameCount);
        if (last) playing.fileEnd = from + frameCount;
      }),
    close: (voice, at) =>
      order([voice], (playing) => {
        // Without a given frame, the file ends where the last piece added ends, or at 0 if nothing
        // is held.
        playing.fileEnd = at ?? playing.held.at(-1)?.to ?? 0;
      }),
    start(started) {
      // Read when the order is given, not when it is carried out, because the card may have moved
      // by then.
      const expected = started.map(({ active }) => getCardSeconds(active));
      return order(started, (playing, voice) =>
        begin(playing, expected[started.indexOf(voice)] ?? 0),
      );
    },
    pause: (paused) =>
      order(paused, (playing) => {
        playing.plays = false;
      }),
    move(moves) {
      const expected = moves.map(({ voice }) => getCardSeconds(voice.active));
      return order(
        moves.map(({ voice }) => voice),
        (playing, voice) => {
          const at = moves.findIndex((move) => move.voice === voice);
          const { seconds = null, starts = false } = moves[at] ?? {};
          // Null leaves the voice where it is, as when only its passes change. The new place is
          // set before `begin`, which compares it with the card.
          if (seconds !== null) playing.goOnFrom(toFrame(seconds));
          if (starts) begin(playing, expected[at] ?? 0);
        },
      );
    },
    place: ({ active }) =>
      answer((): VoicePlace => {
        const { seconds, frame, held, fileEnd } = voices.get(active.cue.number) ?? assert.fail();
        // While the file's end is unknown, `fileEnd` is null and no frame equals it.
        const through = frame === fileEnd;
        return { seconds, duration: 0, stretch: 0, made: 0, turns: 0, through, held, fileEnd };
      }),
    position: async (voice) => (await requests.place(voice)).seconds,
    destroy: ({ active }) => answer(() => void voices.delete(active.cue.number)),
  };
  return { voices, astray, requests };
}

/**
 * One decoder, which does one thing after the other unless that is given up, until the files are
 * gone.
 */
function createDecoder(
  clock: HandClock,
  pick: Pick,
): MainDecoder & { unplug(error: string): void } {
  let failure = '';
  let busy = Promise.resolve();
  const pause = () => new Promise<void>((resolve) => clock.after(20, resolve));

  async function decode(holdings: Holdings): Promise<void> {
    // Goes in steps of 20 ms, so 400 ms are 20 pauses. A take that is given up frees the decoder
    // at the next step.
    for (let ms = pick([20, 100, 400, SLOWEST_MS]); ms > 0 && !holdings.ended; ms -= 20)
      await pause();
  }
  return {
    unplug(error) {
      failure = error;
    },
    ready: async () => {},
    async take({ path, range }, holdings) {
      // Looked at on entry alone: a take that was already waiting when the files went still gets
      // its sound.
      if (failure) throw new Error(failure);
      busy = busy.then(() => decode(holdings));
      await busy;
      holdings.check();
      const length = path.includes('long') ? LENGTHS.long : LENGTHS.short;
      const { startSeconds, seconds } = range;
      // Cut at the file's end: 10 s wanted from 15 s of the short file give 5 s, and a start
      // beyond the end gives no frames.
      const frameCount = Math.max(0, toFrame(Math.min(seconds, length - startSeconds)));
      return { frameCount, sampleRate: PASS_RATE, letGo() {} } as PreparedSound;
    },
  };
}
