import type { NetworkAdapter, NetworkProfileStatus } from '../../bridge/requests/network';
import type { DeepReadonly } from '../../morvane-core/deep-readonly';
import type { SettingsDocument } from '../../morvane-core/settings/document';
import { nameOfAdapter } from '../../morvane-core/settings/network-adapter';
import { HIGHEST_PORT } from '../../morvane-core/settings/network-profiles';
import type { NetworkProfile } from '../../morvane-core/settings/profiles';
import { EVERYWHERE, resolveBind } from './addresses';

type Profile = DeepReadonly<NetworkProfile>;

/** One thing that a profile has open on the network, by all that it was opened for. */
export type Service =
  | { kind: 'osc-input'; address: string; port: number }
  | { kind: 'osc-output'; host: string; port: number }
  | { kind: 'beacon'; name: string; address: string; oscPort: number }
  | { kind: 'status-server'; address: string; port: number };

/** What a profile has open now, as the settings described it then. */
export interface OpenProfile {
  profile: Profile;
  services: readonly Service[];
}

/** What becomes of a profile. */
export interface ProfilePlan {
  profile: Profile;
  /** Where other machines reach it; empty when they don't. */
  bindAddress: string;
  /** What it has open when all goes well, in the order in which it opens. */
  services: Service[];
  /** Why it can't listen: its adapter is gone, or another profile has its place. */
  obstacle: string | null;
}

type Control = Pick<DeepReadonly<SettingsDocument['control']>, 'osc' | 'remote'>;

export function planProfiles(
  profiles: readonly Profile[],
  control: Control,
  adapters: readonly NetworkAdapter[],
  open: readonly OpenProfile[] = [],
): ProfilePlan[] {
  const drafts = profiles.map((profile) => {
    const before = open.find((one) => one.profile.id === profile.id);
    const now = resolveBind(profile, adapters);
    const addresses = addressesOf(profile, now, before);
    const bindAddress = now === null || now === EVERYWHERE ? (addresses[0] ?? '') : now;
    const services = profile.enabled ? servicesOf(profile, control, bindAddress, addresses) : [];
    const missing =
      now === null ? `The network adapter "${nameOfAdapter(profile.adapterId)}" is missing` : null;
    return { profile, bindAddress, services, before, missing };
  });

  const owners = ownersOf(drafts);
  return drafts.map(({ profile, bindAddress, services, missing }) => {
    const ownerOf = (service: Service) => owners.get(placeOf(service) ?? '') ?? profile;
    const taken = services.find((service) => ownerOf(service) !== profile);
    return {
      profile,
      bindAddress,
      services: services.filter((service) => ownerOf(service) === profile),
      obstacle: taken
        ? `Port ${profile.osc.inputPort} is already used by "${ownerOf(taken).name}"`
        : missing,
    };
  });
}

/** Who listens where. An input that works keeps its place; the others take theirs in order. */
function ownersOf(
  drafts: readonly (OpenProfile & { before: OpenProfile | undefined })[],
): ReadonlyMap<string, Profile> {
  const claims = drafts.flatMap(({ profile, services, before }) => {
    const open = (before?.services ?? []).map(placeOf);
    const places = services.flatMap((service) => placeOf(service) ?? []);
    return places.map((place) => ({ place, profile, isOpen: open.includes(place) }));
  });
  const owners = new Map<string, Profile>();
  for (const { place, profile } of [...claims.filter(({ isOpen }) => isOpen), ...claims]) {
    if (!owners.has(place)) owners.set(place, profile);
  }
  return owners;
}

/** What the operator reads of a profile. `faults` says what of its plan can't be opened, and why. */
export function describeProfile(
  { profile, services, obstacle }: ProfilePlan,
  faults: ReadonlyMap<Service, string>,
): Pick<NetworkProfileStatus, 'state' | 'message'> {
  if (!profile.enabled) return { state: 'disabled', message: 'Disabled' };
  const places = services
    .filter((service) => !faults.has(service))
    .flatMap((one) => placeOf(one) ?? []);
  const works = places.length > 0 ? `Listening ${places.join(', ')}` : null;
  const problems = [...(obstacle ? [obstacle] : []), ...faults.values()];
  if (problems.length === 0) return { state: 'listening', message: works ?? 'Ready' };
  return { state: 'error', message: [...problems, ...(works ? [works] : [])].join('. ') };
}

/**
 * Where the profile listens: at the address that is right now, and at those where it does already,
 * since devices may still send there.
 */
function addressesOf(
  profile: Profile,
  now: string | null,
  before: OpenProfile | undefined,
): string[] {
  const isSame =
    before?.profile.adapterId === profile.adapterId && before.profile.localIp === profile.localIp;
  const open = (isSame ? before.services : []).flatMap((service) =>
    service.kind === 'osc-input' || service.kind === 'status-server' ? service.address : [],
  );
  if (open.includes(EVERYWHERE)) return [EVERYWHERE];
  // No network is left, or its cable is unplugged.
  const isUnplugged = now === null || (now === EVERYWHERE && open.length > 0);
  return [...new Set(isUnplugged ? open : [now, ...open])];
}

function servicesOf(
  { name, osc, discovery, remoteAccess }: Profile,
  control: Control,
  bindAddress: string,
  addresses: readonly string[],
): Service[] {
  const services: Service[] = [];
  if (control.osc.enabled && control.osc.receive && osc.receive) {
    const port = osc.inputPort;
    services.push(...addresses.map((address) => ({ kind: 'osc-input', address, port }) as const));
  }
  if (osc.send) services.push({ kind: 'osc-output', host: osc.outputHost, port: osc.outputPort });
  // The beacon goes to the port above that of the input.
  if (discovery.enabled && bindAddress && osc.inputPort < HIGHEST_PORT) {
    services.push({ kind: 'beacon', name, address: bindAddress, oscPort: osc.inputPort });
  }
  if (control.remote.enabled && remoteAccess.enabled) {
    const { port } = remoteAccess;
    services.push(
      ...addresses.map((address) => ({ kind: 'status-server', address, port }) as const),
    );
  }
  return services;
}

/** Where an input listens; null for anything else. */
function placeOf(service: Service): string | null {
  return service.kind === 'osc-input' ? `${service.address}:${service.port}` : null;
}
