/*
 * Tests the editor together with a real working copy and the real commands, without a page. The
 * tests cover undo and redo, steps that go on, the output chosen for new films, a show that is
 * loaded from elsewhere, and the drawing of masks and warping of zones. Most compare the outputs
 * as JSON text, so that a step taken back must restore every stored field and not only the one
 * that was changed.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createRandom } from '../../../test/support/random';
import { createNewId } from '../../morvane-core/video/copies';
import { setZoneGeometryMode } from '../../morvane-core/video/zone-geometry';
import { createWorkingCopy } from '../working-copy';
import {
  addMask,
  addOutput,
  addZone,
  type Command,
  deleteLayer,
  deleteOutput,
  duplicateSelectedVideoItem,
  reorderLayer,
} from './commands';
import { createMappingEditor, type MappingEditor } from './editor';
import { selectedOf, withItemName, withMask, withZone } from './mapping';
import { moveMeshPoint } from './preview/mesh';
import { beginDrawing, closeDrawing, drawPoint, isBeingDrawn } from './preview/pencil';

const FULL_HD = { width: 1920, height: 1080 };

/**
 * The tests rely on what loading empty settings leaves: an output `default-video-output` with a
 * zone `zone-1`. `Object.assign` adds to the editor itself and so keeps its getters live; a spread
 * would read `mapping` and `canUndo` just once.
 */
function openEditor(): MappingEditor & { document: () => string } {
  const copy = createWorkingCopy(() => {});
  const editor = createMappingEditor(copy, () => {});
  copy.load({ ok: true, path: '', settings: {} });
  return Object.assign(editor, {
    document: () => JSON.stringify(copy.document.video.outputProfiles),
  });
}

test('each step changes something, and undo and redo lead back and forth through all of them', () => {
  const editor = openEditor();
  const random = createRandom(7);
  const oneOf = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)] as T;

  /** Something that the operator can do now; many do nothing, like deleting the only zone. */
  function anyCommand(): Command {
    const { mapping } = editor;
    const newId = createNewId(mapping.outputs, new Date(0));
    const output = oneOf(mapping.outputs);
    const [layer, other] = [oneOf(output.layers), oneOf(output.layers)];
    const zone = oneOf(output.zones);
    const selection = { outputId: output.id, layer: oneOf([null, layer]) };
    // Selected before the command runs, because `duplicateSelectedVideoItem` takes its source from
    // the selection in the mapping.
    editor.select(selection);
    return oneOf<Command>([
      addOutput(newId, undefined),
      deleteOutput(output.id),
      addZone(output.id, newId),
      addMask(output.id, newId),
      deleteLayer(output.id, layer),
      reorderLayer(output.id, layer, other, oneOf(['before', 'after'])),
      duplicateSelectedVideoItem(newId),
      (mapping) => withItemName(mapping, selection, `Name ${random()}`),
      (mapping) =>
        withZone(mapping, output.id, zone.id, (zone) =>
          setZoneGeometryMode(zone, FULL_HD, oneOf(['transform', 'vertex', 'mesh3', 'mesh4'])),
        ),
    ]);
  }

  const documents = [editor.document()];
  // Only commands that change the document count, since the others leave no step behind. The 100
  // steps are also as many as the history keeps: with one more, the oldest would drop out and the
  // way back would end too early.
  for (let steps = 0; steps < 100; ) {
    editor.run(anyCommand());
    if (editor.document() === documents.at(-1)) continue;
    documents.push(editor.document());
    steps += 1;
  }
  // `documents` has 101 entries, the first state and one after each step. Going back therefore
  // compares with all but the last, and going forth with all but the first.
  for (const before of documents.slice(0, -1).reverse()) {
    editor.undo();
    assert.equal(editor.document(), before);
  }
  assert.equal(editor.canUndo, false);
  for (const after of documents.slice(1)) {
    editor.redo();
    assert.equal(editor.document(), after);
  }
  assert.equal(editor.canRedo, false);
});

test('a drag is one step, and one that leads back to its beginning is none', () => {
  const editor = openEditor();
  const first = editor.document();
  // Each call under the name `drag` is given the zone as it was when the drag began. So 5, 9 and 7
  // end at 7, not at their sum of 21.
  const dragTo = (x: number) =>
    editor.go('drag', (mapping) =>
      withZone(mapping, 'default-video-output', 'zone-1', (zone) => ({ ...zone, x: zone.x + x })),
    );
  dragTo(5);
  // The step is open by now, so this is still written. When the step ends, its outputs equal those
  // from before and nothing is recorded.
  dragTo(0);
  editor.end();
  assert.equal(editor.canUndo, false);
  for (const x of [5, 9, 7]) dragTo(x);
  assert.equal(editor.mapping.outputs[0]?.zones[0]?.x, 7);
  // There is no `end` before this: `undo` ends the open drag itself and then takes it back as one
  // step.
  editor.undo();
  assert.equal(editor.document(), first);
});

test('new films go to the output that was chosen for them, whatever its name becomes', () => {
  const copy = createWorkingCopy(() => {});
  const editor = createMappingEditor(copy, () => {});
  const settings = {
    video: {
      outputProfiles: [
        { id: 'a', name: 'Stage' },
        { id: 'b', name: 'Side' },
      ],
    },
    cueDefaults: { routing: { videoOutput: 'Side' } },
  };
  copy.load({ ok: true, path: '', settings });
  const newFilmsOn = () => copy.document.cueDefaults.routing.videoOutput;
  const type = (name: string) =>
    editor.go('name', (mapping) => withItemName(mapping, { outputId: 'b', layer: null }, name));
  // On its way, it has the name of the other one.
  for (const name of ['Stag', 'Stage', 'Stage left']) type(name);
  // The settings know the output by name alone, and halfway both outputs were called `Stage`. The
  // choice still arrives at `Stage left`, because the editor follows it from the names before the
  // step.
  assert.equal(newFilmsOn(), 'Stage left');
  editor.undo();
  assert.equal(newFilmsOn(), 'Side');
  editor.redo();
  assert.equal(newFilmsOn(), 'Stage left');
  type('Back');
  editor.cancel();
  assert.equal(newFilmsOn(), 'Stage left');

  // What is chosen while a name is being typed stays, also by the name that is half written.
  for (const [name, then] of [
    ['Stage', 'Stage'],
    ['Ba', 'Back'],
  ] as const) {
    // The output `b` is called `Ba` when the choice is made. Choosing `Stage` means the other
    // output, so neither typing on nor cancelling touches it. Choosing `Ba` means `b` itself, so
    // the choice becomes `Back` and, once cancelled, `Stage left`.
    type('Ba');
    copy.edit(({ cueDefaults }) => {
      cueDefaults.routing.videoOutput = name;
    });
    for (const more of ['Bac', 'Back']) type(more);
    assert.equal(newFilmsOn(), then);
    editor.cancel();
    assert.equal(newFilmsOn(), name === 'Stage' ? 'Stage' : 'Stage left');
  }
});

test('another show takes the outputs with it, and one step back brings the mapping again', () => {
  const copy = createWorkingCopy(() => {});
  const editor = createMappingEditor(copy, () => {});
  copy.load({ ok: true, path: '', settings: {} });
  editor.run((mapping) => addZone('default-video-output', createNewId([], new Date(0)))(mapping));
  const video = { outputProfiles: [{ id: 'x', name: 'Other stage' }] };
  copy.follow({ settings: { video }, source: 'settings-save', savedBy: 'workspace' });
  assert.equal(editor.selected?.output.name, 'Other stage');
  // The arrival of the other show is a step of its own. One undo goes back to before it, to the
  // zone from the start and the one added.
  editor.undo();
  assert.equal(editor.selected?.output.zones.length, 2);
});

test('a mask is drawn point by point, and closed by a press on the first one', () => {
  const editor = openEditor();
  editor.run(addMask('default-video-output', createNewId([], new Date(0))));
  const rectangle = editor.document();
  // Works out the next mask from the newest state and then puts it in whole. The command ignores
  // the mask it is given, which is the one from before the step and lacks the points drawn since.
  // The shared name `drawing` makes all of it one step for the undo at the end.
  const draw = (next: (mask: Parameters<typeof drawPoint>[0]) => ReturnType<typeof drawPoint>) => {
    const selected = selectedOf(editor.mapping);
    assert.ok(selected?.type === 'mask');
    const mask = next(selected.item);
    editor.go('drawing', (mapping) => withMask(mapping, selected.output.id, mask.id, () => mask));
    return mask;
  };
  draw((mask) => beginDrawing(mask, FULL_HD));
  for (const [x, y] of [
    [192, 108],
    [960, 108],
  ] as const) {
    assert.ok(isBeingDrawn(draw((mask) => drawPoint(mask, { x, y }))));
  }
  // Two points are too few to close, so the very same mask comes back.
  const two = draw((mask) => mask);
  assert.equal(closeDrawing(two), two);
  draw((mask) => drawPoint(mask, { x: 960, y: 540 }));
  // This press is 5 and 2 pixels away from the first point, which closes the shape instead of
  // adding a fourth point. The corners span 192 to 960 and 108 to 540, hence 768 × 432, and the
  // points are stored as fractions of that rectangle.
  const { x, y, width, height, points } = draw((mask) => drawPoint(mask, { x: 197, y: 110 }));
  assert.deepEqual([x, y, width, height].map(Math.round), [192, 108, 768, 432]);
  assert.deepEqual(
    points.map((point) => [Math.round(point.x), Math.round(point.y)]),
    [
      [0, 0],
      [1, 0],
      [1, 1],
    ],
  );
  editor.end();
  editor.undo();
  assert.equal(editor.document(), rectangle);
});

test('a warped zone keeps its points on the output, and its rectangle around them', () => {
  const editor = openEditor();
  const zone = editor.mapping.outputs[0]?.zones[0];
  assert.ok(zone);
  // Points are fractions of the output here: -3 lies above it and is brought to 0, while 0.5 is
  // kept.
  const bent = moveMeshPoint(
    setZoneGeometryMode(zone, FULL_HD, 'vertex'),
    0,
    { x: 0.5, y: -3 },
    FULL_HD,
  );
  assert.deepEqual(bent.meshPoints[0], { x: 0.5, y: 0 });
  const { x, y, width, height } = setZoneGeometryMode(bent, FULL_HD, 'transform');
  // Moving that one point along the top edge doesn't shrink the rectangle, as the other points
  // still reach all four edges.
  assert.deepEqual([x, y, width, height], [0, 0, 1920, 1080]);
});
