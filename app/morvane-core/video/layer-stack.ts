import type { VideoLayer, VideoLayout } from '../../bridge/requests/video';
import { orderedLayers } from './layer-order';

/** The stored order of an output's zones and masks: made whole, and changed in the settings. */

type Stack = readonly VideoLayer[];

/** Each zone and mask once: as the stored stack has them, then those that it lacks. */
export function normalizeVideoLayerStack(layout: VideoLayout): VideoLayer[] {
  const { zones, masks, layers } = layout;
  const all = orderedLayers({ ...layout, layers: [] });
  const known = layers.filter(
    (layer, at) =>
      (layer.type === 'zone' ? zones : masks).some(({ id }) => id === layer.id) &&
      indexOfLayer(layers, layer) === at,
  );
  return [...known, ...all.filter((layer) => indexOfLayer(known, layer) < 0)];
}

function indexOfLayer(stack: Stack, { type, id }: VideoLayer): number {
  return stack.findIndex((layer) => layer.type === type && layer.id === id);
}

export function insertLayerAfter(stack: Stack, before: VideoLayer, added: VideoLayer): Stack {
  return stack.toSpliced(indexOfLayer(stack, before) + 1, 0, added);
}

/** Moves a layer to the place before or after another; the same stack when it stands there. */
export function moveLayer(
  stack: Stack,
  moved: VideoLayer,
  target: VideoLayer,
  place: 'before' | 'after',
): Stack {
  const from = indexOfLayer(stack, moved);
  const others = stack.filter((_, at) => at !== from);
  const to = indexOfLayer(others, target);
  if (from < 0 || to < 0) return stack;
  const at = place === 'after' ? to + 1 : to;
  return at === from ? stack : others.toSpliced(at, 0, moved);
}
