/*
 * Checks the reading and fitting of panel layouts with tables of cases, each run through the
 * function and compared with the expected result.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { fitLayout, readLayout, type WorkspaceMode } from './sizes';

test('a stored layout is taken when it has sizes', () => {
  const layout = { inspectorHeight: 240, sidebarWidth: 300 };
  // Unknown keys are dropped, while a number written as a string makes the whole layout null.
  const cases: [stored: string | null, read: ReturnType<typeof readLayout>][] = [
    [JSON.stringify({ ...layout, more: 1 }), layout],
    [JSON.stringify({ ...layout, sidebarWidth: '300' }), null],
    ['{"inspectorHeight":240}', null],
    ['null', null],
    ['{', null],
    [null, null],
  ];
  for (const [stored, read] of cases) assert.deepEqual(readLayout(stored), read, stored ?? '');
});

test('panels leave room for GO and the cue list, however small the window is', () => {
  // Panel sizes go height first, but the window goes width first. In the third case 711 - 348
  // leaves 363 for the height and 1000 - 572 leaves 428 for the width, both below the 55% limits.
  // At a width of 761 only 189 would be left, so the least width of 190 holds.
  const cases: [
    chosen: [height: number, width: number],
    window: [width: number, height: number, mode: WorkspaceMode],
    isStored: boolean,
    fits: [height: number, width: number],
  ][] = [
    [[250, 1000], [1600, 1000, 'edit'], true, [250, 560]],
    [[900, 1000], [1600, 1000, 'edit'], false, [550, 880]],
    // The smallest window, as it opens and after three times Ctrl+Plus.
    [[550, 880], [1000, 711, 'edit'], false, [363, 428]],
    [[550, 880], [761, 541, 'edit'], false, [193, 190]],
    // A low one, after some more.
    [[170, 220], [974, 488, 'edit'], true, [140, 220]],
    [[550, 350], [1600, 1000, 'show'], false, [550, 350]],
    [[550, 880], [761, 541, 'show'], false, [193, 190]],
  ];
  for (const [[inspectorHeight, sidebarWidth], [width, height, mode], isStored, fits] of cases) {
    const fitted = fitLayout({ inspectorHeight, sidebarWidth }, { width, height, mode }, isStored);
    assert.deepEqual([fitted.inspectorHeight, fitted.sidebarWidth], fits);
  }
});
