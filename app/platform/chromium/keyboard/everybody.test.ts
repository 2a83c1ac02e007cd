import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { OpenWindows, SystemWindow } from '../../window-system';
import type { DebuggingPipe } from '../browser/debugging-pipe';
import type { EmptyWindow } from '../empty-window';
import { createEverybody } from './everybody';

test('our windows are known in every language, also two with the same title', async () => {
  const titles = {
    foyer: 'Output - Display 1',
    hall: 'Output - Display 12',
    // It hasn't been shown yet.
    balcony: 'Output - Display 123',
    // It takes the place of the one that closes.
    'next in the hall': 'Output - Display 12',
    start: 'Show',
  };
  const targetInfos = Object.entries(titles).map(([targetId, title]) => ({ targetId, title }));
  const browser = {
    send: async () => ({ processInfo: [{ type: 'browser', id: 1 }], targetInfos }),
  } as unknown as DebuggingPipe;
  const films = new Map([
    ['foyer', {}],
    ['hall', {}],
    ['next in the hall', {}],
  ]);
  const open = (targetId: string, mark: string) => ({ targetId, mark }) as EmptyWindow;
  const windows = new Set([open('start', 'mark-a'), open('workspace', 'mark-b')]);
  const seen = (id: number, title: string, name = 'chromium') =>
    ({ id, processId: 1, title, name, kind: 'window' }) as SystemWindow;

  for (const [before, behind] of [
    ['', ' - Chromium'],
    ['', ' – Chromium'],
    ['', ': Chromium'],
    ['„', '“ – „Chromium“'],
    ['\u200f\u202a', ' - Chromium\u202c\u200f'],
  ]) {
    const all = [
      seen(1, `${before}${titles.hall}${behind}`),
      seen(2, `${before}${titles.foyer}${behind}`),
      seen(3, `${before}Test Pattern${behind}`),
      seen(4, titles.start, 'text_html,mark-b'),
      seen(5, titles.start, 'text_html,mark-a'),
      { ...seen(6, titles.hall), processId: 2 },
      seen(7, `${before}${titles.balcony}${behind}`),
    ];
    const next = seen(8, `${before}${titles.hall}${behind}`);
    const look = async () => ({ all: [...all], active: all[0] });
    const system: OpenWindows = {
      seesAll: true,
      look,
      activate: async () => {},
      onTurn: () => () => {},
    };
    const everybody = createEverybody(browser, system, { windows, films });
    const see = async () => (await everybody.look())?.all.map(({ of, page }) => page ?? of);
    const known = ['hall', 'foyer', 'nobody', 'workspace', 'start', 'program', 'nobody'];
    assert.deepEqual(await see(), known, behind);
    all.push(next);
    assert.deepEqual(await see(), [...known, 'next in the hall'], behind);
  }
});
