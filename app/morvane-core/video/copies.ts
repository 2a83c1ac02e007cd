import type { VideoOutputProfile } from '../settings/profiles';
import { VIDEO_LIMITS } from './limits';

/** Makes ids that nothing else has. */
export type NewId = (prefix: 'video-output' | 'zone' | 'mask') => string;

/** Ids like "zone-1798313400000-4711", none of which is in use among the outputs. */
export function createNewId(outputs: readonly VideoOutputProfile[], now: Date): NewId {
  const taken = new Set(
    outputs.flatMap(({ id, zones, masks }) => [id, ...[...zones, ...masks].map(({ id }) => id)]),
  );
  return (prefix) => {
    let id: string;
    do id = `${prefix}-${now.getTime()}-${Math.floor(Math.random() * 10_000)}`;
    while (taken.has(id));
    taken.add(id);
    return id;
  };
}

/** A copy of the output that shares no id with it. */
export function deepCloneWithNewVideoIds(
  output: VideoOutputProfile,
  newId: NewId,
): VideoOutputProfile {
  const ids = new Map<string, string>();
  const renamed = <Item extends { id: string }>(prefix: 'zone' | 'mask', items: readonly Item[]) =>
    items.map((item) => {
      const id = newId(prefix);
      ids.set(`${prefix} ${item.id}`, id);
      return { ...item, id };
    });
  const zones = renamed('zone', output.zones);
  const masks = renamed('mask', output.masks);
  const layers = output.layers.map(({ type, id }) => ({
    type,
    id: ids.get(`${type} ${id}`) ?? id,
  }));
  return { ...output, id: newId('video-output'), zones, masks, layers };
}

/** "Zone 1 Copy", or with the lowest number from 2 on that is free. */
export function uniqueCopyName(name: string, others: readonly { name: string }[]): string {
  const root = (name || 'Untitled').replace(/ Copy( \d+)?$/, '');
  const taken = new Set(others.map((other) => other.name));
  const named = (ending: string) => root.slice(0, VIDEO_LIMITS.letters - ending.length) + ending;
  let copy = named(' Copy');
  for (let number = 2; taken.has(copy); number += 1) copy = named(` Copy ${number}`);
  return copy;
}
