import { withPlainDigits } from '../time-text';
import { defaultNetworkProfile } from './defaults';
import { choice } from './kinds';
import { MOST_PROFILES, takeId } from './profile-list';
import type { NetworkProfile } from './profiles';
import { listOf, recordOf, sizeOf, textOf } from './stored-values';

export const HIGHEST_PORT = 65535;

export const ALLOWED_DEVICES = choice('local-network', [
  ['local-network', 'Local Network Only'],
  ['trusted', 'Trusted Devices'],
  ['manual', 'Manual Allow List'],
]);

/** The network profiles of a stored list, never none. Each has ports of its own to begin with. */
export function sanitizeNetworkProfiles(list: unknown): NetworkProfile[] {
  const stored = listOf(list, MOST_PROFILES);
  const taken = new Set<string>();
  return (stored.length > 0 ? stored : [defaultNetworkProfile()]).map((value, at) => {
    const profile = cleanNetworkProfile(value, at);
    return { ...profile, id: takeId(profile.id, at + 1, taken) };
  });
}

function cleanNetworkProfile(value: unknown, at: number): NetworkProfile {
  const profile = recordOf(value);
  const [osc, remoteAccess] = [recordOf(profile.osc), recordOf(profile.remoteAccess)];
  const allowed = recordOf(profile.allowedDevices);
  const name = at === 0 ? 'Main Network' : `Network ${at + 1}`;
  return {
    id: textOf(profile.id || profile.profileId, `network-${at + 1}`, 120),
    name: textOf(profile.name).trim().slice(0, 120) || name,
    enabled: profile.enabled !== false,
    isDefault: at === 0 || Boolean(profile.isDefault),
    adapterId: textOf(profile.adapterId, 'automatic', 200),
    localIp: hostOf(profile.localIp).slice(0, 64) || 'auto',
    osc: {
      receive: osc.receive !== false,
      inputPort: portOf(osc.inputPort, 8000 + at),
      send: osc.send === true,
      outputHost: hostOf(osc.outputHost).slice(0, 255) || '127.0.0.1',
      outputPort: portOf(osc.outputPort, 9000),
    },
    discovery: { enabled: Boolean(recordOf(profile.discovery).enabled) },
    remoteAccess: {
      enabled: Boolean(remoteAccess.enabled),
      port: portOf(remoteAccess.port, 8080 + at),
    },
    allowedDevices: {
      mode: ALLOWED_DEVICES.read(allowed.mode),
      // Several addresses may have been typed into one line.
      manualAllowList: namesOf(
        listOf(allowed.manualAllowList, Infinity).flatMap((line) => textOf(line).split(/[\s,;،؛]/)),
      ),
      trustedDeviceIds: namesOf(allowed.trustedDeviceIds),
    },
  };
}

/** A whole number, or the system would listen at another port than the one that is shown. */
const portOf = (value: unknown, fallback: number) =>
  Math.floor(sizeOf(value, fallback, 1, HIGHEST_PORT));

/**
 * An address, or the name of a host. Copied from a page or a mail, it often comes with a blank or an
 * invisible sign at its end, and would be found nowhere. An Arabic keyboard has digits of its own.
 */
function hostOf(value: unknown): string {
  return withPlainDigits(textOf(value)).replace(/^[\s\p{Cf}]+|[\s\p{Cf}]+$/gu, '');
}

function namesOf(list: unknown): string[] {
  return listOf(list, Infinity)
    .map(hostOf)
    .filter((name) => name !== '')
    .slice(0, 256);
}
