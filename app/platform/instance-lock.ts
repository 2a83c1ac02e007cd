import { randomBytes } from 'node:crypto';
import { createServer, type Socket } from 'node:net';
import { text } from 'node:stream/consumers';
import { type MeetingPlace, meetingPlace } from './meeting-place';

/** A start of the application while another instance runs. */
export interface LaterStart {
  args: readonly string[];
  /** The folder in which the operator typed them. */
  folder: string;
}

/** The running instance gives a sign of life that often while a later start waits for it. */
const SIGN_OF_LIFE_MS = 1000;
const LONGEST_SILENCE_MS = 10_000;

/** The running instance hangs, so nobody can be the next one. */
class Hangs extends Error {}

export type Outcome = { ok: true } | { ok: false; error: string };

/** The right to be the only instance that uses a user-data folder. */
export interface InstanceLock {
  /**
   * From now on later starts aren't served: they wait until this process has ended, then start
   * themselves.
   */
  refuse(): void;
}

/**
 * Makes this process the instance of `userData`, which answers later starts with `serve`.
 * When another one runs already, it gets `start`, and what became of it is answered. Rejects when
 * that one hangs.
 */
export async function lockInstance(
  userData: string,
  start: LaterStart,
  serve: (later: LaterStart) => Promise<Outcome>,
): Promise<{ lock: InstanceLock } | { handedOver: Outcome }> {
  const name = randomBytes(6).toString('hex');
  try {
    return await meet(meetingPlace(process.platform, userData, name), { ...start, name }, serve);
  } catch (error) {
    if (error instanceof Hangs) throw error;
    // The folder may lie on a disk that holds no sockets, for example. A show must go on all the
    // same.
    console.warn('[Tavolen] A second start will not be noticed', error);
    return { lock: { refuse() {} } };
  }
}

/** What a start tells each other one that it finds. */
interface Call extends LaterStart {
  name: string;
}

type Answer = 'after-you' | Outcome;

/**
 * Starts of the same moment find each other before one has the lock. Each calls all others; who
 * has the greater name lets the caller through and then looks around again, who has the smaller
 * one keeps the caller waiting until it knows what becomes of itself.
 */
async function meet(
  place: MeetingPlace,
  self: Call,
  serve: (later: LaterStart) => Promise<Outcome>,
): Promise<{ lock: InstanceLock } | { handedOver: Outcome }> {
  let state: 'looking' | 'locked' | 'refusing' = 'looking';
  let letSomebodyThrough = false;
  const waiting: (() => void)[] = [];
  const callers = new Set<Socket>();

  async function answer(line: string): Promise<Answer> {
    try {
      const call = readCall(line);
      if (state === 'looking') {
        if (call.name < self.name) {
          letSomebodyThrough = true;
          return 'after-you';
        }
        await new Promise<void>((resolve) => waiting.push(resolve));
      }
      return await serve(call);
    } catch (error) {
      return { ok: false, error: error instanceof Error ? error.message : String(error) };
    }
  }

  const server = createServer((caller) => {
    callers.add(caller);
    // Blanks before an answer in JSON mean nothing.
    const signs = setInterval(() => caller.write(' '), SIGN_OF_LIFE_MS).unref();
    caller.on('close', () => {
      clearInterval(signs);
      callers.delete(caller);
    });
    caller.on('error', () => caller.destroy());
    onLine(caller, async (line) => {
      const given = state === 'refusing' ? null : await answer(line);
      if (!given || state === 'refusing') return;
      clearInterval(signs);
      caller.end(JSON.stringify(given));
    });
  });
  server.unref();

  // The lock is won by a look around at which others could already find this start, and nobody
  // got ahead of it.
  let entered = false;
  let won = false;
  while (!won) {
    letSomebodyThrough = false;
    let somebodyEnded = false;
    for (const other of await place.others()) {
      const answer = await ask(place.call(other), self);
      if (answer === 'nobody') await place.forget(other);
      else if (answer === 'ended') somebodyEnded = true;
      else if (answer !== 'after-you') {
        server.close();
        for (const caller of callers) caller.destroy();
        await place.forget(self.name);
        return { handedOver: answer };
      }
    }
    won = entered && !somebodyEnded && !letSomebodyThrough;
    if (!entered) await place.enter(server);
    entered = true;
  }

  state = 'locked';
  for (const goOn of waiting) goOn();
  return {
    lock: {
      refuse() {
        state = 'refusing';
      },
    },
  };
}

async function ask(other: Socket, self: Call): Promise<Answer | 'nobody' | 'ended'> {
  other.setTimeout(LONGEST_SILENCE_MS, () =>
    other.destroy(
      new Hangs(
        'Tavolen is running already, but hangs. End it with the task manager of this system, then start it again.',
      ),
    ),
  );
  try {
    other.write(`${JSON.stringify(self)}\n`);
    const answer = (await text(other)).trim();
    return answer === '' ? 'ended' : JSON.parse(answer);
  } catch (error) {
    const code = error instanceof Error && 'code' in error ? error.code : '';
    if (code === 'ECONNREFUSED' || code === 'ENOENT') return 'nobody';
    if (code === 'ECONNRESET' || code === 'EPIPE') return 'ended';
    throw error;
  }
}

function onLine(caller: Socket, run: (line: string) => void): void {
  let line = '';
  caller.setEncoding('utf8');
  caller.on('data', (part) => {
    line += part;
    if (line.endsWith('\n')) run(line);
  });
}

function readCall(line: string): Call {
  const { name, args, folder } = JSON.parse(line);
  const isText = (value: unknown) => typeof value === 'string';
  if (isText(name) && isText(folder) && Array.isArray(args) && args.every(isText)) {
    return { name, args, folder };
  }
  throw new Error('The running instance does not understand this start.');
}
