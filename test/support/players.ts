import type { Services } from '../../app/workspace/services';
import { type Cue, getCueLoopRange, getDurationSeconds } from '../../app/workspace/show-model';
import type { HandClock } from './clock';

type Active = Parameters<Services['transport']['startNative']>[0];

/** How a cue's media behaves; what is missing takes no time and works. */
export interface PlayerFaults {
  /** Seconds until it is known what plays the cue. */
  decides?: number;
  /** Seconds until it is ready. */
  readies?: number;
  /** Seconds from its release until it is heard or seen. */
  begins?: number;
  /** What is wrong with the file. */
  fails?: string;
}

/** Stands for the sound engines and the video outputs: plays each cue for as long as it says. */
export interface Players {
  transport: Pick<
    Services['transport'],
    | 'getCuePlaybackAuthority'
    | 'startNative'
    | 'release'
    | 'pause'
    | 'resume'
    | 'seek'
    | 'finalizeNativeAudioPlayback'
  >;
  video: Pick<Services['video'], 'start' | 'release' | 'pause' | 'resume' | 'seek' | 'stop'>;
  /** What holds a voice or a picture now. */
  readonly open: readonly string[];
  /** What was heard or seen, as "number from–to" in seconds of the test. */
  readonly heard: string[];
}

interface Player {
  active: Active;
  released: boolean;
  /** Where the media stands, and since when it runs on from there; null while it stands still. */
  seconds: number;
  since: number | null;
  stopEnd: () => void;
}

export function createPlayers(
  clock: HandClock,
  faults: Readonly<Record<string, PlayerFaults>>,
  finish: (active: Active) => void,
): Players {
  const players = new Map<Active, Player>();
  const heard: string[] = [];
  const begin = clock.now();
  const faultsOf = (cue: Cue) => faults[cue.number] ?? {};

  function wait(seconds = 0): Promise<void> {
    return seconds === 0
      ? Promise.resolve()
      : new Promise((done) => clock.after(seconds * 1000, done));
  }

  function run(player: Player): void {
    const { active } = player;
    if (!player.released || player.since !== null || active.pausedAt !== null) return;
    const loop = getCueLoopRange(active.cue, active);
    const end = loop?.loopOut ?? getDurationSeconds(active.cue);
    player.since = clock.now();
    player.stopEnd = clock.after((end - player.seconds) * 1000, () => {
      stand(player);
      player.seconds = loop?.loopIn ?? end;
      if (getCueLoopRange(active.cue, active)) run(player);
      else finish(active);
    });
  }

  function stand(player: Player): void {
    if (player.since === null) return;
    const [from, to] = [player.since, clock.now()].map((at) => (at - begin) / 1000);
    if (from !== to) heard.push(`${player.active.cue.number} ${from}–${to}`);
    player.stopEnd();
    player.seconds += (clock.now() - player.since) / 1000;
    player.since = null;
  }

  async function ready(active: Active, seconds: number): Promise<void> {
    const { readies, fails } = faultsOf(active.cue);
    const player = { active, released: false, seconds, since: null, stopEnd: () => {} };
    players.set(active, player);
    await wait(readies);
    if (fails !== undefined) {
      players.delete(active);
      throw new Error(fails);
    }
  }

  async function release(active: Active): Promise<void> {
    await wait(faultsOf(active.cue).begins);
    const player = players.get(active);
    if (!player) return;
    player.released = true;
    run(player);
  }

  const onPlayer = (change: (player: Player) => void) => (active: Active) => {
    const player = players.get(active);
    if (player) change(player);
  };
  const seek = (active: Active, seconds: number) => {
    onPlayer((player) => {
      stand(player);
      player.seconds = seconds;
      run(player);
    })(active);
  };
  const stop = (active: Active) => {
    onPlayer(stand)(active);
    players.delete(active);
  };

  return {
    heard,
    get open() {
      return [...players.keys()].map(({ cue }) => cue.number);
    },
    transport: {
      async getCuePlaybackAuthority(cue) {
        await wait(faultsOf(cue).decides);
        return 'native';
      },
      startNative: ready,
      release: async (actives) => {
        await Promise.all(actives.map(release));
      },
      pause: async (active) => onPlayer(stand)(active),
      resume: async (active) => onPlayer(run)(active),
      seek: async (active, seconds) => seek(active, seconds),
      finalizeNativeAudioPlayback: async (active) => stop(active),
    },
    video: {
      async start(active, { atSeconds, sound }) {
        await ready(active, atSeconds);
        if (sound !== 'native') await release(active);
      },
      release,
      pause: onPlayer(stand),
      resume: onPlayer(run),
      seek,
      stop,
    },
  };
}
