import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Display } from '../../platform';
import type { SeenWindow } from '../keyboard/everybody';
import { comesForward, findSight } from './film-in-front';

const hall = { bounds: { x: 1000, y: 0, width: 1000, height: 800 }, scaleFactor: 1 } as Display;

/** Windows by their names, the topmost first; behind that what is special about them. */
function see(names: string): SeenWindow[] {
  return names.split(', ').map((name) => {
    const [who = '', ...more] = name.split(' ');
    const width = who === 'calculator' ? 300 : 850;
    const system: SeenWindow['system'] = {
      id: 1,
      processId: 1,
      title: who,
      name: who,
      place: { x: more.includes('elsewhere') ? 100 : 1100, y: 100, width, height: 600 },
      kind: who === 'panel' ? 'panel' : 'window',
      isShown: !more.includes('minimised'),
    };
    if (who === 'film') return { of: 'film', page: 'film', system };
    if (who !== 'workspace') return { of: 'program', system };
    return { of: 'operator', page: 'workspace', window: {} as never, system };
  });
}

test('the first film of a start comes in front of what covers its display', () => {
  for (const [windows, first, next] of [
    ['film, slides, workspace', false, false],
    ['slides, film', true, false],
    ['slides elsewhere, panel, film', false, false],
    ['slides minimised, film', false, false],
    ['film minimised, slides', true, false],
    ['film minimised', true, false],
    ['workspace, film', true, true],
    ['workspace, slides, film', true, true],
    ['slides, workspace, film', true, false],
    ['calculator, workspace, film', true, true],
    ['calculator, film, workspace', true, false],
    // It sticks out from its own display, and comes forward with the keyboard.
    ['workspace elsewhere, film', false, false],
    ['workspace asking, film', false, false],
    ['workspace asking, slides, film', true, false],
  ] as const) {
    const asking = new Set(windows.includes('asking') ? ['workspace'] : []);
    const sight = findSight(see(windows), 'film', asking, hall);
    assert.deepEqual(
      [comesForward(sight, true), comesForward(sight, false)],
      [first, next],
      windows,
    );
  }
});
