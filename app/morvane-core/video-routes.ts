import type { DeepReadonly } from './deep-readonly';
import type { VideoOutputProfile } from './settings/profiles';

type Outputs = readonly DeepReadonly<VideoOutputProfile>[];

/** The id of the output that a cue names in any way; else of the default one. */
export function normalizeVideoCueRouteValue(outputs: Outputs, route: unknown): string {
  const text = String(route ?? '').trim();
  return outputs.find(({ id, name }) => id === text || name === text)?.id ?? text;
}

/** The default output's id, or '' when there is none. */
export function getDefaultVideoCueRoute(outputs: Outputs): string {
  return (outputs.find(({ isDefault }) => isDefault) ?? outputs[0])?.id ?? '';
}
