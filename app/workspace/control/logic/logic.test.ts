import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import { createMorvaneLogic } from './engine';

function start(t: TestContext) {
  t.mock.method(console, 'warn', () => {});
  return createMorvaneLogic(
    () => new Date(0),
    () => {},
  );
}

test('events are recorded small, and the oldest make room', (t) => {
  const logic = start(t);
  assert.deepEqual(logic.getEvents()[0]?.type, 'logic.ready');
  const cue = { number: '1', name: 'Rain', type: 'Audio', id: 'a', cueIndex: 3, file: '/rain.wav' };
  const event = logic.emit('cue.started', { cue, rows: Array(50).fill(1), run() {}, at: null });
  assert.deepEqual(event, {
    type: 'cue.started',
    payload: {
      cue: { number: '1', name: 'Rain', type: 'Audio', id: 'a', cueIndex: 3 },
      rows: Array(20).fill(1),
      at: null,
    },
    timestamp: '1970-01-01T00:00:00.000Z',
  });
  for (let i = 0; i < 299; i += 1) logic.emit('cue.stopped');
  assert.equal(logic.getEvents().length, 300);
  assert.equal(logic.getEvents()[0]?.type, 'cue.started');
});

test('a handler that fails keeps nobody from hearing, and one end takes both of its subscriptions', (t) => {
  const logic = start(t);
  const heard: string[] = [];
  const hear = () => heard.push('named');
  logic.on('cue.started', () => {
    throw new Error('broken');
  });
  logic.on('cue.started', hear);
  const end = logic.on('cue.started', hear);
  logic.on('*', ({ type }) => heard.push(type));
  logic.emit('cue.started');
  end();
  logic.emit('cue.started');
  logic.setEnabled(false);
  assert.equal(logic.emit('cue.started'), undefined);
  assert.deepEqual(heard, ['named', 'named', 'cue.started', 'cue.started']);
});
