import { randomUUID } from 'node:crypto';
import type { RemoteInfo } from 'node:dgram';
import { lookup } from 'node:dns/promises';
import { networkInterfaces } from 'node:os';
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
import { isAllowed, listAdapters } from './addresses';
import { openBeacon } from './beacon';
import { createDelivery } from './deliver';
import { createFloodLimit } from './flood-limit';
import { decodeMessage, encodeMessage } from './osc-codec';
import { openOscInput } from './osc-input';
import { type FindHost, type OscOutput, openOscOutput } from './osc-output';
import { type ProfilePlan, planProfiles, type Service } from './plan';
import { openStatusServer } from './status-server';
import type { OpenService } from './udp-socket';

/** Everything that listens or sends on the network for the show: OSC, discovery, remote status. */
export interface NetworkControl {
  /**
   * Opens what the settings ask for and closes what they don't. An input whose place stays the same
   * stays open, so that no GO is lost while settings are loaded or saved.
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
  findHost?: FindHost;
}

/** What a profile has open, each by the text of its plan. */
interface Running {
  plan: ProfilePlan;
  open: Map<string, OpenService>;
  output: OscOutput | null;
  /** A socket failed while it was in use. */
  hasFailed: boolean;
}

export function createNetworkControl({
  clock,
  sendToWorkspace,
  findHost = async (host) => (await lookup(host, 4)).address,
}: NetworkControlNeeds): NetworkControl {
  const instanceId = randomUUID();
  const inTurn = createQueue();
  const running = new Map<string, Running>();
  const statuses = new Map<string, NetworkProfileStatus>();
  const mayPass = createFloodLimit(clock, (text) => console.warn(`[Tavolen] ${text}`));

  const deliver = createDelivery(clock, sendToWorkspace);

  const adapters = () => listAdapters(networkInterfaces());

  function setStatus({ profile }: ProfilePlan, changes: Partial<NetworkProfileStatus>): void {
    const { id, name } = profile;
    const before = statuses.get(id) ?? { state: 'disabled', message: '' };
    const updatedAt = clock.date().getTime();
    statuses.set(id, { ...before, profileId: id, name, updatedAt, ...changes });
  }

  function hear(run: Running, datagram: Buffer, sender: RemoteInfo): void {
    const { profile } = run.plan;
    if (!isAllowed(profile.allowedDevices, sender.address)) return;
    if (!mayPass(sender.address, datagram.length)) return;
    try {
      deliver({
        ...decodeMessage(datagram),
        profileId: profile.id,
        profileName: profile.name,
        remoteAddress: sender.address,
        remotePort: sender.port,
      });
    } catch (error) {
      const reply = encodeMessage('/morvane/error/invalid_command', [errorText(error)]);
      run.output?.send(reply).catch(() => {});
    }
  }

  async function open(run: Running, service: Service): Promise<OpenService> {
    switch (service.kind) {
      case 'osc-input':
        return openOscInput(
          service,
          (datagram, sender) => hear(run, datagram, sender),
          (error) => {
            run.hasFailed = true;
            setStatus(run.plan, { state: 'error', message: error.message });
          },
        );
      case 'osc-output':
        run.output = openOscOutput(service, clock, findHost);
        return run.output;
      case 'beacon':
        return openBeacon(service, instanceId, clock);
      case 'status-server':
        return openStatusServer(
          service,
          (client) => isAllowed(run.plan.profile.allowedDevices, client),
          () => statuses.get(run.plan.profile.id),
        );
    }
  }

  /** Ends what isn't among `kept`. */
  async function close(run: Running, kept: readonly string[] = []): Promise<void> {
    const ends = [...run.open].map(async ([key, service]) => {
      if (kept.includes(key)) return;
      run.open.delete(key);
      if (run.output === service) run.output = null;
      await service.end();
    });
    await Promise.all(ends);
  }

  async function closeUnwanted(plans: readonly ProfilePlan[]): Promise<void> {
    const ends = [...running].map(async ([id, run]) => {
      const plan = plans.find(({ profile }) => profile.id === id);
      if (plan?.state === 'listening') run.plan = plan;
      else running.delete(id);
      await close(run, run.hasFailed ? [] : plan?.services.map(keyOf));
      run.hasFailed = false;
    });
    await Promise.all(ends);
  }

  async function start(plan: ProfilePlan): Promise<void> {
    const { profile, bindAddress, services, state, message } = plan;
    const place = { bindAddress, inputPort: profile.osc.inputPort };
    if (state === 'disabled') return setStatus(plan, { state, message });
    if (state === 'error') return setStatus(plan, { state, message, bindAddress });

    const run = running.get(profile.id) ?? {
      plan,
      open: new Map(),
      output: null,
      hasFailed: false,
    };
    running.set(profile.id, run);
    try {
      for (const service of services) {
        const key = keyOf(service);
        if (!run.open.has(key)) run.open.set(key, await open(run, service));
      }
    } catch (error) {
      running.delete(profile.id);
      await close(run);
      return setStatus(plan, { ...place, state: 'error', message: errorText(error) });
    }
    setStatus(plan, {
      ...place,
      state,
      message,
      output: `${profile.osc.outputHost}:${profile.osc.outputPort}`,
      discovery: profile.discovery.enabled,
      remoteAccess: profile.remoteAccess.enabled,
    });
  }

  const status = () => [...statuses.values()];

  return {
    adapters,
    status,

    // One after the other, so that no port is opened while another save is closing it.
    apply: (network, control) =>
      inTurn(async () => {
        const plans = planProfiles(network.profiles, control, adapters());
        // All that has to go is closed before anything opens: two profiles may have swapped their
        // ports.
        await closeUnwanted(plans);
        for (const plan of plans) await start(plan);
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

function keyOf(service: Service): string {
  return JSON.stringify(service);
}
