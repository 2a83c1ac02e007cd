/*
 * Tests the lock with real sockets in a fresh temporary folder for each test. Starts that compete
 * run within this process; an instance that has to be killed or to quit runs in a child process,
 * which reports on its standard output when it is ready for the next step. The last test speaks
 * the protocol by hand, to see what goes over the connection before an answer.
 */
import assert from 'node:assert/strict';
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, test } from 'node:test';
import { setTimeout } from 'node:timers/promises';
import { type LaterStart, lockInstance } from './instance-lock';
import { meetingPlace } from './meeting-place';

let userData: string;
beforeEach(() => {
  // Longer than the path of a socket may be.
  userData = join(mkdtempSync(join(tmpdir(), 'instance-lock-')), 'long'.repeat(25));
});
// The folder that was made is the parent of `userData`, so that is the one to remove.
afterEach(() => rmSync(join(userData, '..'), { recursive: true }));

test('of several starts at the same moment one runs and is handed the others', async () => {
  const served: LaterStart[] = [];
  const starts = ['a', 'b', 'c', 'd', 'e'].map((name) => ({ args: [name], folder: `/of ${name}` }));
  const results = await Promise.all(
    starts.map((start) =>
      lockInstance(userData, start, async (later) => {
        served.push(later);
        return { ok: false, error: `No ${later.args}` };
      }),
    ),
  );
  const others = starts.filter((_, index) => 'handedOver' in (results[index] ?? {}));
  assert.equal(others.length, 4);
  // The starts are in alphabetical order already, so only the served ones, which arrive in any
  // order, need sorting.
  assert.deepEqual(
    served.map(({ folder }) => folder).sort(),
    others.map(({ folder }) => folder),
  );
  // Each start must get the answer to its own call: `b` has to read `No b`, not what `c` was told.
  for (const [index, result] of results.entries()) {
    if ('lock' in result) continue;
    assert.deepEqual(result.handedOver, { ok: false, error: `No ${starts[index]?.args}` });
  }
});

test('a killed instance blocks nobody, and one that is quitting is waited for', async () => {
  const start = { args: [], folder: '/' };
  const serve = async () => ({ ok: true }) as const;

  const first = await startElsewhere();
  assert.deepEqual(await lockInstance(userData, start, serve), { handedOver: { ok: true } });
  first.kill('SIGKILL');
  await once(first, 'exit');

  // The killed instance had no chance to tidy up, so this start succeeds only if it gets past what
  // was left behind.
  const second = await startElsewhere();
  second.stdin?.write('refuse');
  // Without this wait the next start could arrive before `refuse()` has run, and would be served.
  await once(second.stdout ?? second, 'data');
  const waiting = lockInstance(userData, start, serve);
  // The race leaves `waiting` pending, so the same promise can show below that the end of the
  // second process lets it through.
  assert.equal(await Promise.race([waiting, setTimeout(100, 'waits')]), 'waits');
  second.kill();
  assert.ok('lock' in (await waiting));

  if (process.platform === 'win32') return;
  const onlyTheOwner = 0o700;
  // The mask drops the bits for the type of file and leaves the permissions.
  assert.equal(statSync(join(userData, 'instance')).mode & 0o777, onlyTheOwner);
});

test('one that takes its time over a later start shows that it lives', async () => {
  const start = { args: [], folder: '/' };
  // This `serve` never settles, so the caller can receive nothing but signs of life.
  const running = await lockInstance(userData, start, () => new Promise(() => {}));
  assert.ok('lock' in running);
  const place = meetingPlace(process.platform, userData, 'later');
  const [name = ''] = await place.others();
  const call = place.call(name);
  call.write(`${JSON.stringify({ ...start, name: 'later' })}\n`);
  // The first sign is due after about a second, and it must be a blank so that the JSON after it
  // can still be parsed.
  const [sign] = await once(call, 'data');
  assert.equal(String(sign), ' ');
  call.destroy();
});

/** An instance in a process of its own, which refuses later starts once it is written to. */
async function startElsewhere(): Promise<ChildProcess> {
  // The lock's server doesn't keep a process alive; listening to the standard input does that
  // here.
  const script = `
    import { lockInstance } from '${new URL('instance-lock.ts', import.meta.url)}';
    const result = await lockInstance(${JSON.stringify(userData)}, { args: [], folder: '/' },
      async () => ({ ok: true }));
    console.log('lock' in result);
    process.stdin.once('data', () => { result.lock.refuse(); console.log('refusing'); });
  `;
  const child = spawn(
    process.execPath,
    ['--import', 'tsx', '--input-type=module', '--eval', script],
    { stdio: ['pipe', 'pipe', 'inherit'] },
  );
  // Waiting for this line ensures that the child holds the lock before the test goes on; it prints
  // `false` if it was handed over instead.
  const [answer] = await once(child.stdout, 'data');
  assert.equal(String(answer).trim(), 'true');
  return child;
}
