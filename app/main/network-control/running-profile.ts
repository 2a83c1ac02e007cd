/*
 * Holds what one network profile has open and brings it in line with a plan. `follow` opens the
 * services that the map lacks, and `keepOnly` closes those that the caller no longer wants.
 * Neither does the other's part, so replacing a service takes both. Datagrams pass the profile's
 * filter of senders before they reach `hear`, and an input that fails is taken out before
 * `onFault` hears of it.
 */
import type { RemoteInfo } from 'node:dgram';
import type { NetworkProfileStatus } from '../../bridge/requests/network';
import type { Clock } from '../../morvane-core/clock';
import { errorText } from '../../morvane-core/error-text';
import { isAllowed } from './addresses';
import { openBeacon } from './beacon';
import { openOscInput } from './osc-input';
import { type FindHost, type OscOutput, openOscOutput } from './osc-output';
import type { ProfilePlan, Service } from './plan';
import { openStatusServer } from './status-server';
import type { OpenService } from './udp-socket';

/** A profile with all that it has open on the network. */
export interface RunningProfile {
  /** What it was told last. */
  readonly plan: ProfilePlan;
  readonly open: readonly Service[];
  /** Null while it sends nothing. */
  readonly output: OscOutput | null;
  /** Opens what is missing of the plan. Returns what can't be opened, and why. */
  follow(plan: ProfilePlan): Promise<ReadonlyMap<Service, string>>;
  /** Resolves when the ports of all others are free again. */
  keepOnly(isWanted: (service: Service) => boolean): Promise<void>;
}

interface RunningProfileNeeds {
  clock: Clock;
  instanceId: string;
  findHost: FindHost;
  /** A datagram of somebody whom the profile listens to. */
  hear(from: RunningProfile, datagram: Buffer, sender: RemoteInfo): void;
  /** An input has failed. It opens anew when the plan is followed the next time. */
  onFault(from: RunningProfile, service: Service, error: Error): void;
  getStatus(): NetworkProfileStatus | undefined;
}

export function createRunningProfile(
  firstPlan: ProfilePlan,
  { clock, instanceId, findHost, hear, onFault, getStatus }: RunningProfileNeeds,
): RunningProfile {
  let plan = firstPlan;
  let output: OscOutput | null = null;
  const opened = new Map<string, { service: Service; end: OpenService['end'] }>();
  // Reads `plan` at each call, so a new list of allowed devices also applies to inputs and status
  // servers that are open already.
  const allows = (sender: string) => isAllowed(plan.profile.allowedDevices, sender);

  function open(service: Service): OpenService | Promise<OpenService> {
    switch (service.kind) {
      case 'osc-input':
        return openOscInput(
          service,
          (datagram, sender) => {
            if (allows(sender.address)) hear(profile, datagram, sender);
          },
          (error) => {
            // `close` waits only after it has deleted the key, so the input is out of the map by
            // the time `onFault` runs, and following the plan from then on tries it again.
            close(service);
            onFault(profile, service, error);
          },
        );
      case 'osc-output':
        output = openOscOutput(service, clock, findHost);
        return output;
      case 'beacon':
        return openBeacon(service, instanceId, clock);
      case 'status-server':
        return openStatusServer(service, allows, getStatus);
    }
  }

  async function close(service: Service): Promise<void> {
    const end = opened.get(keyOf(service))?.end;
    // Comes before the wait: `open` no longer lists the service while its port is being freed, and
    // a second `close` finds no `end` to call.
    opened.delete(keyOf(service));
    if (service.kind === 'osc-output') output = null;
    await end?.();
  }

  const profile: RunningProfile = {
    get plan() {
      return plan;
    },
    get open() {
      return [...opened.values()].map(({ service }) => service);
    },
    get output() {
      return output;
    },

    async follow(next) {
      plan = next;
      const faults = new Map<Service, string>();
      for (const service of plan.services) {
        const key = keyOf(service);
        // What is open stays untouched, so following the same plan again only retries what failed.
        if (opened.has(key)) continue;
        try {
          const { end } = await open(service);
          opened.set(key, { service, end });
        } catch (error) {
          // One failure doesn't keep the services after it from being opened.
          faults.set(service, `${nameOf(service)} can't be opened: ${errorText(error)}`);
        }
      }
      return faults;
    },

    async keepOnly(isWanted) {
      // The getter gives a new array, so the deletions in `close` don't disturb the walk through
      // it.
      await Promise.all(profile.open.filter((service) => !isWanted(service)).map(close));
    },
  };
  return profile;
}

function nameOf(service: Service): string {
  switch (service.kind) {
    case 'osc-input':
      return `Port ${service.port}`;
    case 'osc-output':
      return 'Send OSC';
    case 'beacon':
      return 'Device Discovery';
    case 'status-server':
      return `Port ${service.port} of Remote Access`;
  }
}

/**
 * Two services are the same only if their JSON is, so a changed port makes another service. The
 * order of the properties counts, too.
 */
export function keyOf(service: Service): string {
  return JSON.stringify(service);
}
