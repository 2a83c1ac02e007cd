/**
 * So many profiles of each kind are kept. Every one may open ports or devices, and a stranger's
 * show can hold thousands.
 */
export const MOST_PROFILES = 32;

/**
 * Exactly one of the profiles is the default, and has the id by which cues know the default. No
 * profile shares its id with one before it: nothing could reach it.
 */
export function withOneDefault<Profile extends { id: string; isDefault: boolean }>(
  profiles: readonly Profile[],
  defaultId: string,
): Profile[] {
  const chosen = Math.max(
    0,
    profiles.findIndex(({ isDefault }) => isDefault),
  );
  const taken = new Set([defaultId]);
  return profiles.map((profile, at) =>
    at === chosen
      ? { ...profile, id: defaultId, isDefault: true }
      : { ...profile, id: takeId(profile.id, at + 1, taken), isDefault: false },
  );
}

/** The id, made unique with the position, from 1. */
export function takeId(id: string, position: number, taken: Set<string>): string {
  let free = id;
  while (taken.has(free)) free += `-${position}`;
  taken.add(free);
  return free;
}
