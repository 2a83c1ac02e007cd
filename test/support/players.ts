import type { Services } from '../../app/workspace/services';
import {
  asPlayed,
  type Cue,
  getCueLoopRange,
  getDurationSeconds,
} from '../../app/workspace/show-model';
import type { HandClock } from './clock';

type Active = Parameters<Services['transport']['startNative']>[0];

/** How a cue's media behaves; what is missing takes no time and works. */
export interface PlayerFaults {
  /** Seconds until it is ready. */
  readies?: number;
  /** Seconds until its picture is, when that takes longer. */
  pictureReadies?: number;
  /** Seconds from it is begun until it is heard or seen. */
  begins?: number;
  /** Seconds more until the page hears that it is. */
  tells?: number;
  /** What is wrong with the file. */
  fails?: string;
  /** What is wrong with its picture alone. */
  pictureFails?: string;
}

/** Stands for the sound engines and the video outputs: plays each cue for as long as it says. */
export interface Players {
  transport: Pick<
    Services['transport'],
    | 'getCuePlaybackAuthority'
    | 'startNative'
    | 'begin'
    | 'pause'
    | 'resume'
    | 'seek'
    | 'releaseLoop'
    | 'finalizeNativeAudioPlayback'
  >;
  video: Pick<
    Services['video'],
    | 'start'
    | 'begin'
    | 'findReplaced'
    | 'isReplacedInPause'
    | 'pause'
    | 'resume'
    | 'seek'
    | 'followClock'
    | 'stop'
  >;
  /** What holds a voice or a picture now. */
  readonly open: readonly string[];
  /** What was heard, and what was seen, as "number from–to" in seconds of the test. */
  readonly heard: string[];
  readonly seen: string[];
}

interface Player {
  active: Active;
  ready: boolean;
  begun: boolean;
  /** Where the media stands, and since when it runs on from there; null while it stands still. */
  seconds: number;
  since: number | null;
  stopEnd: () => void;
}

export function createPlayers(
  clock: HandClock,
  faults: Readonly<Record<string, PlayerFaults>>,
  getPlayback: () => Services['playback'],
): Players {
  const begin = clock.now();
  const secondsOf = (at: number) => (at - begin) / 1000;
  const faultsOf = (cue: Cue) => faults[cue.number] ?? {};

  function wait(seconds = 0): Promise<void> {
    return seconds === 0
      ? Promise.resolve()
      : new Promise((done) => clock.after(seconds * 1000, done));
  }

  /** Plays all voices, or all pictures. */
  function createRack(faultsOf: (cue: Cue) => PlayerFaults) {
    const players = new Map<Active, Player>();
    const played: string[] = [];

    function run(player: Player): void {
      const { active } = player;
      if (!player.ready || !player.begun) return;
      if (player.since !== null || active.pausedAt !== null) return;
      const loop = getCueLoopRange(asPlayed(active), active);
      const end = loop?.loopOut ?? getDurationSeconds(asPlayed(active));
      player.since = clock.now();
      player.stopEnd = clock.after((end - player.seconds) * 1000, () => {
        stand(player);
        player.seconds = loop?.loopIn ?? end;
        if (getCueLoopRange(asPlayed(active), active)) run(player);
        else getPlayback().finishCueWithPostWait(active);
      });
    }

    function stand(player: Player): void {
      if (player.since === null) return;
      const [from, to] = [secondsOf(player.since), secondsOf(clock.now())];
      if (from !== to) played.push(`${player.active.cue.number} ${from}–${to}`);
      player.stopEnd();
      player.seconds += to - from;
      player.since = null;
    }

    return {
      players,
      played,

      async ready(active: Active, seconds: number): Promise<void> {
        const player: Player = {
          active,
          ready: false,
          begun: false,
          seconds,
          since: null,
          stopEnd: () => {},
        };
        players.set(active, player);
        const { readies, fails } = faultsOf(active.cue);
        await wait(readies);
        if (players.get(active) !== player) return;
        if (fails !== undefined) {
          players.delete(active);
          if (player.begun) getPlayback().stopActiveCue(active, { error: fails });
          throw new Error(fails);
        }
        player.ready = true;
        if (!player.begun) return;
        // What is begun before that joins the cue where it is by then.
        player.seconds = getPlayback().getMediaSeconds(active);
        run(player);
      },
      async begin(active: Active): Promise<void> {
        await wait(faultsOf(active.cue).begins);
        const player = players.get(active);
        if (player) run(Object.assign(player, { begun: true }));
        await wait(faultsOf(active.cue).tells);
      },
      /** As the transport does, once it hears where the sound is. */
      correctClock(active: Active): void {
        const { seconds = 0, since = null } = players.get(active) ?? {};
        if (since === null) return;
        const playback = getPlayback();
        const place = seconds + (clock.now() - since) / 1000;
        playback.setClockBack(active, playback.getMediaSeconds(active) - place);
      },
      pause(active: Active): void {
        const player = players.get(active);
        if (player) stand(player);
      },
      resume(active: Active): void {
        const player = players.get(active);
        if (player) run(player);
      },
      seek(active: Active, seconds: number): void {
        const player = players.get(active);
        if (!player) return;
        stand(player);
        run(Object.assign(player, { seconds }));
      },
      stop(active: Active): void {
        const player = players.get(active);
        if (player) stand(player);
        players.delete(active);
      },
    };
  }

  const voices = createRack(faultsOf);
  const pictures = createRack((cue) => {
    const { pictureReadies, pictureFails, ...all } = faultsOf(cue);
    return { ...all, readies: pictureReadies ?? all.readies, fails: pictureFails ?? all.fails };
  });
  return {
    heard: voices.played,
    seen: pictures.played,
    get open() {
      return [...voices.players.keys(), ...pictures.players.keys()].map(({ cue }) => cue.number);
    },
    transport: {
      getCuePlaybackAuthority: () => 'native',
      startNative: voices.ready,
      begin: async (actives) => {
        await Promise.all(actives.map(voices.begin));
        actives.forEach(voices.correctClock);
      },
      pause: async (actives) => actives.forEach(voices.pause),
      resume: async (actives) => actives.forEach(voices.resume),
      async seek(places, asTheyMove) {
        for (const { active, seconds } of places) voices.seek(active, seconds);
        asTheyMove?.();
      },
      releaseLoop: () => {},
      finalizeNativeAudioPlayback: async (active) => voices.stop(active),
    },
    video: {
      start: (active, { atSeconds }) => pictures.ready(active, atSeconds),
      begin: (ready) => {
        for (const active of ready) pictures.begin(active);
      },
      findReplaced: () => [],
      isReplacedInPause: () => false,
      pause: (actives) => actives.forEach(pictures.pause),
      resume: (actives) => actives.forEach(pictures.resume),
      seek: pictures.seek,
      followClock: () => {},
      stop: pictures.stop,
    },
  };
}
