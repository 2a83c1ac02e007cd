/*
 * Checks what the Mixer tab writes into a cue when a strip or an assignment is changed, and how
 * outputs come by their names and their count. The edits are pure functions, so their results are
 * compared as plain fields. The names also go through an opened show, where undo and redo must
 * carry them along. The cues hold just the fields that a test is about, cast to the full type.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openShow } from '../../../../test/support/run-show';
import type { Services } from '../../services';
import type { Cue } from '../../show-model';
import { createOutputs, readOutputNames } from './outputs';
import { assignSource, changeMixerOutput } from './strip-edit';

const cueWith = (fields: Record<string, unknown>) =>
  ({ type: 'Audio', ...fields }) as unknown as Cue;

test('a strip writes its own value and its mirrors, and leaves the rest as it is stored', () => {
  const old = { output: '4', left: '2', db: -6 };
  const far = { output: 40, gainDb: 'loud' };
  const mixer = { selectedOutput: 3, outputTrims: { 4: -6 } };
  const change = (fields: Record<string, unknown>, output: number) =>
    changeMixerOutput(cueWith(fields), output, { gainDb: -3 }, 'Stage');

  const rows = [{ ...old, gainDb: -3 }, far];
  // The row is found although its output is stored as the text '4', and of its fields the gain
  // alone changes. The row of output 40 keeps even its gain of 'loud'.
  assert.deepEqual(change({ mixerOutputRouting: [old, far], mixer }, 4), {
    mixerOutputRouting: rows,
    mixer: { ...mixer, outputRoutes: rows, outputTrims: { 4: -3 } },
  });
  const first = { output: 1, name: 'Stage', leftSource: '1', rightSource: '0', gainDb: -3 };
  // Routing that is no list counts as an empty one, so a full row is made from the usual route and
  // the given name.
  assert.deepEqual(change({ mixerOutputRouting: 'none' }, 1), {
    mixerOutputRouting: [first],
    mixer: { outputRoutes: [first], outputTrims: { 1: -3 } },
  });
});

test('an assignment stands in the matrix, too', () => {
  // A side without an output falls back to 1 for left and 2 for right, "0" empties its list, and
  // 99 ends at 64. A source of one channel has the single list M.
  const cases: [fields: object, text: string, assignments: object][] = [
    [{}, '5', { L: [5], R: [2] }],
    [{ mixerAssignRight: '7' }, '0', { L: [], R: [7] }],
    [{}, '', { L: [1], R: [2] }],
    [{ sourceChannelCount: 1 }, '99', { M: [64] }],
  ];
  for (const [fields, text, assignments] of cases) {
    const { mixerAssignLeft, routingMatrix, routing } = assignSource(
      cueWith({ ...fields }),
      'Left',
      text,
    );
    assert.equal(mixerAssignLeft, text);
    assert.deepEqual(routingMatrix?.assignments, assignments);
    assert.deepEqual(routing?.assignments, assignments);
  }
});

test('an output is called as in the first cue that names it', () => {
  const named = (output: number, name: unknown) =>
    cueWith({ mixerOutputRouting: [{ output, name }] });
  const names = readOutputNames([
    { cues: [cueWith({}), named(1, 'Out 1'), named(2, ' Front\nof house ')] },
    { cues: [named(1, 'Stage'), named(2, 'Late'), named(3, '<b>')] },
  ]);
  // 'Out 1' is what output 1 is called anyway, so it doesn't count and 'Stage' from the second
  // list wins. 'Late' comes after a name that output 2 already has.
  assert.deepEqual(
    [...names],
    [
      [2, 'Front of house'],
      [1, 'Stage'],
      [3, '<b>'],
    ],
  );
});

test('a name that is taken back can be given again', () => {
  const { services, cue } = openShow({ cues: [{ number: '1', type: 'Audio' }] });
  const { show } = services;
  const outputs = createOutputs(services);
  outputs.read();
  const rename = () => outputs.rename(3, 'Stage', cue('1'));
  // The last rename gives the very name that was just undone, and must not be taken for one that
  // is still there.
  const steps = [rename, show.undoCueEdit, show.redoCueEdit, show.undoCueEdit, rename];
  const names = steps.map((step) => {
    step();
    outputs.follow([cue('1')]);
    return outputs.nameOf(3);
  });
  assert.deepEqual(names, ['Stage', 'Out 3', 'Stage', 'Out 3', 'Stage']);
});

test('a show that is opened has a strip for each output that its cues name', () => {
  const { mixerOutputRouting } = changeMixerOutput(cueWith({}), 20, { leftSource: '1' }, 'Out 20');
  const lists = [{ cues: [cueWith({}), cueWith({ mixerOutputRouting })] }];
  const outputs = createOutputs({ show: { lists } } as unknown as Services);
  outputs.read();
  assert.equal(outputs.count, 20);
});
