// The report of Node's test runner, with its counts below the failures instead of above them.
import { Readable } from 'node:stream';
import { spec as Spec } from 'node:test/reporters';

/** @param {import('node:test').TestsStream} events */
export default async function* report(events) {
  /** @type {string[]} */
  const counts = [];
  async function* withoutCounts() {
    for await (const event of events) {
      // What a test reports names its file.
      const isCount = event.type === 'test:diagnostic' && event.data.file === undefined;
      if (isCount) counts.push(`ℹ ${event.data.message}\n`);
      else yield event;
    }
  }
  yield* Readable.from(withoutCounts()).pipe(new Spec());
  yield* counts;
}
