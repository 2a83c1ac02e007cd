import type { VideoLayer, VideoMask, VideoZone } from '../../bridge/requests/video';
import type { VideoOutputProfile } from '../../morvane-core/settings/profiles';

/** What the mapping editor works on: the outputs, and what is chosen among them. */
export interface Mapping {
  readonly outputs: readonly VideoOutputProfile[];
  readonly selection: Selection;
}

/** An output, or a layer that lies on it. */
export interface Selection {
  readonly outputId: string;
  readonly layer: VideoLayer | null;
}

/** A selection with what it names. */
export type Selected = { readonly output: VideoOutputProfile } & (
  | { readonly type: 'output' }
  | { readonly type: 'zone'; readonly item: VideoZone }
  | { readonly type: 'mask'; readonly item: VideoMask }
);

/** What is chosen; its output when the layer is gone, and the first output when that is gone. */
export function selectedOf({ outputs, selection }: Mapping): Selected | undefined {
  const { outputId, layer } = selection;
  const output = outputs.find(({ id }) => id === outputId);
  if (!output) return outputs[0] && { type: 'output', output: outputs[0] };
  if (layer?.type === 'zone') {
    const item = output.zones.find(({ id }) => id === layer.id);
    if (item) return { type: 'zone', output, item };
  }
  if (layer?.type === 'mask') {
    const item = output.masks.find(({ id }) => id === layer.id);
    if (item) return { type: 'mask', output, item };
  }
  return { type: 'output', output };
}

export function isSameLayer(one: VideoLayer | null, other: VideoLayer | null): boolean {
  return one?.type === other?.type && one?.id === other?.id;
}

/** The mapping with one output changed. */
export function withOutput(
  mapping: Mapping,
  id: string,
  change: (output: VideoOutputProfile) => VideoOutputProfile,
): Mapping {
  const outputs = mapping.outputs.map((output) => (output.id === id ? change(output) : output));
  return { ...mapping, outputs };
}

export function withZone(
  mapping: Mapping,
  outputId: string,
  id: string,
  change: (zone: VideoZone) => VideoZone,
): Mapping {
  return withOutput(mapping, outputId, (output) => ({
    ...output,
    zones: output.zones.map((zone) => (zone.id === id ? change(zone) : zone)),
  }));
}

export function withMask(
  mapping: Mapping,
  outputId: string,
  id: string,
  change: (mask: VideoMask) => VideoMask,
): Mapping {
  return withOutput(mapping, outputId, (output) => ({
    ...output,
    masks: output.masks.map((mask) => (mask.id === id ? change(mask) : mask)),
  }));
}

/** Names an output or a layer. */
export function withItemName(
  mapping: Mapping,
  { outputId, layer }: Selection,
  name: string,
): Mapping {
  if (layer?.type === 'zone') {
    return withZone(mapping, outputId, layer.id, (zone) => ({ ...zone, name }));
  }
  if (layer) return withMask(mapping, outputId, layer.id, (mask) => ({ ...mask, name }));
  return withOutput(mapping, outputId, (output) => ({ ...output, name }));
}
