import { setImmediate as nextTurn } from 'node:timers/promises';
import type { Endpoint, OutputDevices } from '../output-devices';
import { createPulseOutput, type PulseOutput } from './pulse-output';
import { createSoundServer, type SoundServerNeeds } from './sound-server';

interface PulseDevicesNeeds extends SoundServerNeeds {
  /** The server answers after all. */
  onServerLate(devices: OutputDevices): void;
}

/**
 * While sound plays, this thread waits for the server so long at most before it takes orders again.
 */
const TURN_MS = 2;
/** While nothing plays, news of the devices can wait. */
const IDLE_MS = 50;
const LONGEST_OPENING_MS = 1500;
const LONGEST_SEARCH_MS = 1000;

/**
 * The machine's devices as PulseAudio and PipeWire know them, played by this very thread: nothing
 * stands between the mixer and the server. Null while no such server answers: after a power cut, this
 * program may be there first.
 */
export async function findPulseDevices({
  onEndpoints,
  onServerBack,
  onServerLate,
}: PulseDevicesNeeds): Promise<OutputDevices | null> {
  let endpoints: readonly Endpoint[] | null = null;
  /** Each with what tells that it is lost. One that was left plays what waits in it to its end. */
  const open = new Map<PulseOutput, () => void>();
  let cancelNext = () => {};
  let isLate = false;
  const server = createSoundServer({
    onEndpoints(found) {
      endpoints = found;
      if (isLate && server.context) {
        isLate = false;
        onServerLate(devices);
      }
      if (!isLate) onEndpoints(found);
    },
    onServerBack,
  });

  /** Answers whether it was so in time. */
  async function until(isSo: () => boolean, longestMs: number): Promise<boolean> {
    const latest = performance.now() + longestMs;
    while (!isSo() && performance.now() < latest) {
      server.takeNews(TURN_MS);
      await nextTurn();
    }
    return isSo();
  }

  /** What is filled in now is sent with the next look for news. */
  function work(): void {
    let isPlaying = false;
    for (const [output, tellLost] of open) {
      if (output.state === 'failed') {
        open.delete(output);
        tellLost();
      } else if (output.isRunning) {
        isPlaying = true;
        output.fill();
      }
    }
    server.takeNews(isPlaying ? TURN_MS : 0);
    if (isPlaying) workAtOnce();
    else workLater();
  }
  function workAtOnce(): void {
    cancelNext();
    const next = setImmediate(work);
    cancelNext = () => clearImmediate(next);
  }
  function workLater(): void {
    const next = setTimeout(work, IDLE_MS);
    cancelNext = () => clearTimeout(next);
  }

  const devices: OutputDevices = {
    endpoints: async () => endpoints ?? [],

    async open(endpoint, source) {
      const map = server.channelsOf(endpoint);
      if (!server.context || !map) throw new Error(`${endpoint.name} is no longer connected.`);
      const output = createPulseOutput({
        context: server.context,
        endpoint,
        map,
        source,
        takeNews: server.takeNews,
      });
      await until(() => output.state !== 'opening', LONGEST_OPENING_MS);
      if (output.state !== 'open') {
        output.close();
        throw new Error(`${endpoint.name} can't be opened.`);
      }
      open.set(output, () => source.lost(`${endpoint.name} is no longer connected.`));
      return {
        get lead() {
          return output.lead;
        },
        get gaps() {
          return output.gaps;
        },
        replaceable: output.replaceable,
        async start() {
          output.start();
          workAtOnce();
        },
        stop: output.stop,
        close() {
          open.delete(output);
          output.close();
        },
      };
    },
  };

  await until(() => endpoints !== null, LONGEST_SEARCH_MS);
  isLate = !server.context;
  work();
  return isLate ? null : devices;
}
