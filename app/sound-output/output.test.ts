import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openOutput } from './output';

test('the page reads sound with the channels that the mixer gives it', async () => {
  const destination = { maxChannelCount: 6, channelCount: 2 };
  const channelsRead: number[] = [];
  Object.assign(globalThis, {
    AudioContext: class {
      destination = destination;
      audioWorklet = { addModule: async () => {} };
      async suspend() {}
      async resume() {}
    },
    AudioWorkletNode: class {
      port = {};
      connect() {}
      constructor(
        _context: unknown,
        _name: string,
        { outputChannelCount }: AudioWorkletNodeOptions,
      ) {
        channelsRead.push(...(outputChannelCount ?? []));
      }
    },
  });
  for (const [given, played] of [
    [2, 2],
    [8, 6],
  ] as const) {
    const output = await openOutput('hall', given, () => {});
    await output.start(() => {});
    assert.equal(channelsRead.pop(), given);
    assert.equal(destination.channelCount, played);
  }
});
