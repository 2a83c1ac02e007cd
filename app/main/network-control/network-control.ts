import { randomUUID } from 'node:crypto';
import type { RemoteInfo } from 'node:dgram';
import { lookup } from 'node:dns/promises';
import { networkInterfaces } from 'node:os';
import { isDeepStrictEqual } from 'node:util';
import type {
  NetworkAdapter,
  NetworkProfileStatus,
  OscArgument,
  OscCommand,
} from '../../bridge/requests/network';
import type { Clock } from '../../morvane-core/clock';
import type { DeepReadonly } from '../../morvane-core/deep-readonly';
import { errorText } from '../../morvane-core/error-text';
import { createQueue } from '../../morvane-core/queue';
import type { SettingsDocument } from '../../morvane-core/settings/document';
import { listAdapters } from './addresses';
import { createDelivery } from './deliver';
import { createFloodLimit } from './flood-limit';
import { decodeMessage, encodeMessage } from './osc-codec';
import type { FindHost } from './osc-output';
import { describeProfile, type ProfilePlan, planProfiles, type Service } from './plan';
import { createRunningProfile, keyOf, type RunningProfile } from './running-profile';
import { hasAddress } from './udp-socket';

/** Everything that listens or sends on the network for the show: OSC, discovery, remote status. */
export interface NetworkControl {
  /**
   * Opens what the settings ask for and closes what they don't. An input whose place stays the same
   * stays open, so that no GO is lost while settings are loaded or saved. From then on it looks again
   * and again for addresses that come and go, and tries what could not be opened.
   */
  apply(
    network: DeepReadonly<SettingsDocument['network']>,
    control: DeepReadonly<SettingsDocument['control']>,
  ): Promise<{ ok: true; profiles: NetworkProfileStatus[] }>;
  adapters(): NetworkAdapter[];
  status(): NetworkProfileStatus[];
  /** False when the profile sends nothing. Rejects when the message can't be sent. */
  send(profileId: string, address: string, args: readonly OscArgument[]): Promise<boolean>;
  /** Sends through every profile that sends. Resolves with their number. */
  broadcast(address: string, args: readonly OscArgument[]): Promise<number>;
}

interface NetworkControlNeeds {
  clock: Clock;
  sendToWorkspace(commands: OscCommand[]): void;
  /** What keeps profiles from their work, after settings were applied and whenever it changes. */
  tellProblems(problems: readonly string[]): void;
  findHost?: FindHost;
}

type Settings = Parameters<NetworkControl['apply']>;

/** A cable that is plugged in is heard after this time at most. */
const LOOK_AGAIN_MS = 3000;

export function createNetworkControl({
  clock,
  sendToWorkspace,
  tellProblems,
  findHost = async (host) => (await lookup(host, 4)).address,
}: NetworkControlNeeds): NetworkControl {
  const instanceId = randomUUID();
  const queue = createQueue();
  const running = new Map<string, RunningProfile>();
  const statuses = new Map<string, NetworkProfileStatus>();
  const mayPass = createFloodLimit(clock, (text) => console.warn(`[Tavolen] ${text}`));
  const deliver = createDelivery(clock, sendToWorkspace);
  let wanted: Settings | null = null;
  let toldProblems: readonly string[] = [];
  let stopWaiting = () => {};

  function setStatus(plan: ProfilePlan, faults: ReadonlyMap<Service, string>): void {
    const { profile, bindAddress } = plan;
    const { id, name, osc, discovery, remoteAccess } = profile;
    const { updatedAt = 0, ...before } = statuses.get(id) ?? {};
    const status = {
      ...before,
      profileId: id,
      name,
      ...describeProfile(plan, faults),
      ...(profile.enabled && {
        bindAddress,
        inputPort: osc.inputPort,
        output: `${osc.outputHost}:${osc.outputPort}`,
        discovery: discovery.enabled,
        remoteAccess: remoteAccess.enabled,
      }),
    };
    const isNews = !isDeepStrictEqual(status, before);
    statuses.set(id, { ...status, updatedAt: isNews ? clock.date().getTime() : updatedAt });
  }

  function hear({ plan, output }: RunningProfile, datagram: Buffer, sender: RemoteInfo): void {
    if (!mayPass(sender.address, datagram.length)) return;
    try {
      deliver({
        ...decodeMessage(datagram),
        profileId: plan.profile.id,
        profileName: plan.profile.name,
        remoteAddress: sender.address,
        remotePort: sender.port,
      });
    } catch (error) {
      const reply = encodeMessage('/morvane/error/invalid_command', [errorText(error)]);
      output?.send(reply).catch(() => {});
    }
  }

  function run(plan: ProfilePlan): RunningProfile {
    const { id } = plan.profile;
    const known = running.get(id);
    if (known) return known;
    const started = createRunningProfile(plan, {
      clock,
      instanceId,
      findHost,
      hear,
      onFault: ({ plan }, service, error) => setStatus(plan, new Map([[service, error.message]])),
      getStatus: () => statuses.get(id),
    });
    running.set(id, started);
    return started;
  }

  /** Closes what listens at an address that the machine has lost: nothing reaches it there. */
  async function closeGone(): Promise<void> {
    const open = [...running.values()].flatMap((one) => one.open);
    const addresses = new Set(open.flatMap((one) => ('address' in one ? one.address : [])));
    const gone = new Set<string>();
    for (const address of addresses) if (!(await hasAddress(address))) gone.add(address);
    const isThere = (service: Service) => !('address' in service && gone.has(service.address));
    await Promise.all([...running.values()].map((one) => one.keepOnly(isThere)));
  }

  /** Closes what has no place in the plans any more, and opens what is missing, as far as it can. */
  async function follow([network, control]: Settings): Promise<void> {
    await closeGone();
    const open = [...running.values()].map(({ plan, open }) => ({
      profile: plan.profile,
      services: open,
    }));
    const plans = planProfiles(network.profiles, control, adapters(), open);
    // All that has to go is closed before anything opens: two profiles may have swapped their
    // ports.
    const closing = [...running].map(([id, one]) => {
      const keys = plans.find(({ profile }) => profile.id === id)?.services.map(keyOf);
      if (!keys) running.delete(id);
      return one.keepOnly((service) => keys?.includes(keyOf(service)) === true);
    });
    await Promise.all(closing);
    for (const plan of plans) setStatus(plan, await run(plan).follow(plan));
    const problems = plans.flatMap(({ profile }) => {
      const { state, name, message } = statuses.get(profile.id) ?? {};
      return state === 'error' ? `Network "${name}": ${message}` : [];
    });
    if (!isDeepStrictEqual(problems, toldProblems)) tellProblems(problems);
    toldProblems = problems;
  }

  /** Does so again and again, as long as a profile is enabled. */
  async function keepFollowing(): Promise<void> {
    stopWaiting();
    if (!wanted) return;
    try {
      await follow(wanted);
    } finally {
      const [{ profiles }] = wanted;
      if (profiles.some(({ enabled }) => enabled)) {
        stopWaiting = clock.after(LOOK_AGAIN_MS, () => {
          queue(keepFollowing).catch((error) =>
            console.warn('[Tavolen] network control failed:', errorText(error)),
          );
        });
      }
    }
  }

  const adapters = () => listAdapters(networkInterfaces());
  const status = () => [...statuses.values()];

  return {
    adapters,
    status,

    // One after the other, so that no port is opened while another save is closing it.
    apply: (...settings) =>
      queue(async () => {
        wanted = settings;
        // The page that asks may be a new one, which has heard of nothing.
        toldProblems = [];
        await keepFollowing();
        return { ok: true, profiles: status() };
      }),

    async send(profileId, address, args) {
      const output = running.get(profileId)?.output;
      if (!output) return false;
      await output.send(encodeMessage(address, args));
      return true;
    },

    async broadcast(address, args) {
      const message = encodeMessage(address, args);
      const outputs = [...running.values()].flatMap(({ output }) => output ?? []);
      const sent = await Promise.allSettled(outputs.map((output) => output.send(message)));
      return sent.filter(({ status }) => status === 'fulfilled').length;
    },
  };
}
