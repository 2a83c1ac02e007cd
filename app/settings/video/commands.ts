/*
 * Builds the changes that can be made to outputs, zones, masks and their layer order. A command is
 * made with its arguments first and gets the mapping only when it is run, so the same one can be
 * run again on an older mapping. None of them alters the mapping that it gets: each copies what it
 * changes, and most set the new selection along with it. Changes to the zones, masks and layers of
 * one output mainly go through `changeLayers`, which also deals with an unknown output and with a
 * refusal.
 */
import type { VideoLayer, VideoMask, VideoZone } from '../../bridge/requests/video';
import { defaultVideoOutput, defaultVideoZone } from '../../morvane-core/settings/defaults';
import { MOST_PROFILES } from '../../morvane-core/settings/profile-list';
import type { VideoOutputProfile } from '../../morvane-core/settings/profiles';
import {
  deepCloneWithNewVideoIds,
  type NewId,
  uniqueCopyName,
} from '../../morvane-core/video/copies';
import { insertLayerAfter, moveLayer } from '../../morvane-core/video/layer-stack';
import { VIDEO_LIMITS } from '../../morvane-core/video/limits';
import { parseVideoProfileResolution } from '../../morvane-core/video/video-routes';
import type { DisplayOption } from './display-options';
import { type Mapping, selectedOf, withOutput } from './mapping';

/**
 * What the buttons and keys of the Video page do. Each answers the next mapping, or the same one
 * when there is nothing to do.
 */
export type Command = (mapping: Mapping) => Mapping;

export const addOutput =
  (newId: NewId, display: DisplayOption | undefined): Command =>
  (mapping) => {
    const { outputs } = mapping;
    if (outputs.length >= MOST_PROFILES) return mapping;
    const taken = new Set(outputs.map(({ name }) => name));
    // The search starts at the count of outputs and goes up until a name is free. With two outputs
    // named `Main` and `Output 2`, it tries `Output 2`, finds it taken and answers `Output 3`.
    let number = outputs.length;
    while (taken.has(`Output ${number}`)) number += 1;
    const { width, height } = parseVideoProfileResolution(display?.resolution ?? '');
    const zone = { ...defaultVideoZone(0, width, height), id: newId('zone') };
    // The order of the spreads matters: the new id, the name and the values of the display replace
    // the defaults. The one layer must name the zone's id, since layers refer to zones and masks
    // by type and id.
    const output: VideoOutputProfile = {
      ...defaultVideoOutput(),
      id: newId('video-output'),
      name: `Output ${number}`,
      isDefault: false,
      ...(display && {
        display: display.value,
        resolution: display.resolution,
        refreshRate: display.refreshRate,
      }),
      zones: [zone],
      layers: [{ type: 'zone', id: zone.id }],
    };
    return { outputs: [...outputs, output], selection: { outputId: output.id, layer: null } };
  };

export const deleteOutput =
  (id: string): Command =>
  (mapping) => {
    const { outputs } = mapping;
    // The default output can't be deleted. For that one, and for an id that isn't there, the same
    // mapping goes back, which tells the editor that nothing was done.
    if (!outputs.some((output) => output.id === id && !output.isDefault)) return mapping;
    const rest = outputs.filter((output) => output.id !== id);
    // The selection moves to the default output, or to the first one left when none is marked as
    // default.
    const next = rest.find(({ isDefault }) => isDefault) ?? rest[0];
    return { outputs: rest, selection: { outputId: next?.id ?? '', layer: null } };
  };

export const addZone =
  (outputId: string, newId: NewId): Command =>
  (mapping) =>
    changeLayers(mapping, outputId, (output) => {
      const { width, height } = parseVideoProfileResolution(output.resolution);
      const { zones, layers } = output;
      if (!hasRoomFor(output, 'zone')) return undefined;
      const zone = { ...defaultVideoZone(zones.length, width, height), id: newId('zone') };
      const added = { type: 'zone', id: zone.id } as const;
      // The zone and its layer are added in one change, so that neither is there without the
      // other. The new layer goes to the end of the list and becomes the selection.
      return [{ zones: [...zones, zone], layers: [...layers, added] }, added];
    });

export const addMask =
  (outputId: string, newId: NewId): Command =>
  (mapping) =>
    changeLayers(mapping, outputId, (output) => {
      const { width, height } = parseVideoProfileResolution(output.resolution);
      const { masks, layers } = output;
      if (!hasRoomFor(output, 'mask')) return undefined;
      // Starts a tenth in from the left and the top and takes half of each side, in whole pixels.
      // On 1920 × 1080 that is 960 × 540 at 192, 108.
      const mask: VideoMask = {
        id: newId('mask'),
        name: `Mask ${masks.length + 1}`,
        x: Math.round(width * 0.1),
        y: Math.round(height * 0.1),
        width: Math.round(width * 0.5),
        height: Math.round(height * 0.5),
        opacity: 100,
        visible: true,
        shape: 'rectangle',
        points: [],
        closed: true,
      };
      const added = { type: 'mask', id: mask.id } as const;
      return [{ masks: [...masks, mask], layers: [...layers, added] }, added];
    });

export const deleteLayer =
  (outputId: string, { type, id }: VideoLayer): Command =>
  (mapping) =>
    changeLayers(mapping, outputId, ({ zones, masks, layers }) => {
      // An output keeps at least one zone. Its last mask may go.
      if (type === 'zone' && zones.length === 1) return undefined;
      const isOther = (item: { id: string }) => item.id !== id;
      // A layer is dropped only when both its type and its id match, so a mask's layer stays when
      // a zone is deleted, even under an equal id.
      const rest = layers.filter((layer) => layer.type !== type || isOther(layer));
      const items =
        type === 'zone' ? { zones: zones.filter(isOther) } : { masks: masks.filter(isOther) };
      return [{ ...items, layers: rest }, null];
    });

/**
 * Doesn't go through `changeLayers`, as that would need a selection to set; this command sets none
 * of its own.
 */
export const reorderLayer =
  (outputId: string, moved: VideoLayer, target: VideoLayer, place: 'before' | 'after'): Command =>
  (mapping) =>
    withOutput(mapping, outputId, (output) => ({
      ...output,
      layers: moveLayer(output.layers, moved, target, place),
    }));

/** Copies what is selected, and selects the copy. */
export const duplicateSelectedVideoItem =
  (newId: NewId): Command =>
  (mapping) => {
    const selected = selectedOf(mapping);
    if (!selected) return mapping;
    if (selected.type === 'output') return duplicateOutput(mapping, selected.output, newId);
    return changeLayers(mapping, selected.output.id, (output) => {
      // The room is checked before a new id is asked for, so a refused copy uses none up.
      if (!hasRoomFor(output, selected.type)) return undefined;
      const copy = { type: selected.type, id: newId(selected.type) };
      const items =
        selected.type === 'zone'
          ? { zones: withCopy(output.zones, selected.item, copy.id) }
          : { masks: withCopy(output.masks, selected.item, copy.id) };
      // The copy's layer goes right after that of its source, while `withCopy` does the same in
      // the list of items.
      const source = { type: selected.type, id: selected.item.id };
      return [{ ...items, layers: insertLayerAfter(output.layers, source, copy) }, copy];
    });
  };

/** Whether the output can take one more. */
export function hasRoomFor(
  { zones, masks }: Pick<VideoOutputProfile, 'zones' | 'masks'>,
  type: VideoLayer['type'],
): boolean {
  // Zones and masks are counted apart: an output that is full of zones can still take a mask.
  return type === 'zone' ? zones.length < VIDEO_LIMITS.zones : masks.length < VIDEO_LIMITS.masks;
}

function duplicateOutput(mapping: Mapping, source: VideoOutputProfile, newId: NewId): Mapping {
  const { outputs } = mapping;
  if (outputs.length >= MOST_PROFILES) return mapping;
  const name = uniqueCopyName(source.name, outputs);
  // The name and `isDefault` come after the clone to replace what it took over. Otherwise the copy
  // of the default output would be marked as default too.
  const copy = { ...deepCloneWithNewVideoIds(source, newId), name, isDefault: false };
  return {
    outputs: outputs.toSpliced(outputs.indexOf(source) + 1, 0, copy),
    selection: { outputId: copy.id, layer: null },
  };
}

/**
 * Finds the source by identity, so it must be the very object in `items`. For any other, `indexOf`
 * gives -1 and the copy would land at the front.
 */
function withCopy<Item extends VideoZone | VideoMask>(
  items: readonly Item[],
  source: Item,
  id: string,
): readonly Item[] {
  const copy = { ...source, id, name: uniqueCopyName(source.name, items) };
  return items.toSpliced(items.indexOf(source) + 1, 0, copy);
}

/**
 * The fields of the output to replace, and the layer to select afterwards; null selects the output
 * itself.
 */
type LayerChange = [
  changed: Partial<Pick<VideoOutputProfile, 'zones' | 'masks' | 'layers'>>,
  selected: VideoLayer | null,
];

/**
 * Lets `change` look at the output and answer what is to be replaced, or undefined to refuse. A
 * refusal and an unknown output both give back the same mapping object, by which the editor knows
 * that there is no step to begin.
 */
function changeLayers(
  mapping: Mapping,
  outputId: string,
  change: (output: VideoOutputProfile) => LayerChange | undefined,
): Mapping {
  const output = mapping.outputs.find(({ id }) => id === outputId);
  const changed = output && change(output);
  if (!changed) return mapping;
  const [fields, layer] = changed;
  const next = withOutput(mapping, outputId, (output) => ({ ...output, ...fields }));
  return { ...next, selection: { outputId, layer } };
}
