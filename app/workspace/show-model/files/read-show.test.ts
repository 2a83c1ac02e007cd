import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { PageBridge } from '../../../bridge/page-bridge';
import { createSystemClock } from '../../../morvane-core/clock';
import { createServices } from '../../create-services';
import { readShow } from './read-show';
import { showPayloadParts } from './show-payload';

test('a show is read as it was written', () => {
  const services = createServices({ bridge: {} as PageBridge, clock: createSystemClock() });
  services.log = () => {};
  const { show } = services;
  for (const type of ['Group', 'Audio'] as const) show.addCue(type);
  const [group, sound] = show.visible.cues;
  assert.ok(group && sound);
  show.edit({ undo: 'Edit' }, (write) =>
    write.cue(sound, { parentId: group.id, name: 'Rain "{}"\n[' }),
  );
  show.addCueList();
  services.mixer.master.setDb(-6);

  const text = showPayloadParts(services).join('');
  const document = JSON.parse(text);
  assert.equal(text, JSON.stringify(document, null, 2));
  assert.deepEqual(document.cues, document.cuelists[0].cues);
  assert.deepEqual(Object.keys(document), [
    'cues',
    'cuelists',
    'activeCuelistId',
    'projectSettings',
  ]);

  const { lists, settings } = readShow(`\uFEFF${text}`);
  show.replaceCueLists(lists);
  assert.equal(settings.audio.masterDb, -6);
  assert.equal(showPayloadParts(services).join(''), text);
});

test('an old show has one routing table for the cues that have none', () => {
  const own = [{ output: 2 }];
  const { lists } = readShow(
    JSON.stringify({
      mixerRouting: [
        { left: '1', right: { id: 'R' }, db: 20 },
        { output: 2, right: '2', db: '-∞' },
        { output: 3, leftSource: '1', gainDb: '-20 dB' },
      ],
      cuelists: [],
      cues: [{ id: 'a' }, { id: 'b', mixerOutputRouting: own }],
    }),
  );
  const [a, b] = lists.active.cues;
  assert.deepEqual(a?.mixerOutputRouting, [
    { output: 1, name: 'Out 1', leftSource: '1', rightSource: '0', gainDb: 10 },
    { output: 2, name: 'Out 2', leftSource: '0', rightSource: '2', gainDb: -60 },
    { output: 3, name: 'Out 3', leftSource: '1', rightSource: '0', gainDb: -20 },
  ]);
  assert.deepEqual(b?.mixerOutputRouting, own);
});

test('what is no text counts as missing, and the show opens', () => {
  const noText = { toString: 1, valueOf: 1 };
  const { lists } = readShow(
    JSON.stringify({
      cuelists: [
        { id: noText, name: noText, cues: [{ type: noText, name: 'Rain', fadeGainDb: noText }] },
        { name: {}, cues: [] },
      ],
      activeCuelistId: noText,
    }),
  );
  assert.deepEqual(
    lists.lists.map(({ name, cues }) => [name, cues.map((cue) => cue.name)]),
    [
      ['Main Cue List', ['Rain']],
      ['Cue List 2', []],
    ],
  );
});
