/**
 * The sound server behind a `SoundDevice`, apart from the computer's own cards and settings: PulseAudio or, on
 * newer desktops, PipeWire, which speaks with the same programs. Their packages exclude each other.
 */
import { type ChildProcess, spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { until } from './until';

export interface SoundServer {
  /** An output stands still until it is told to go on. */
  standStill(output: string, does: boolean): void;
  end(): Promise<void>;
}

export interface StartedProgram {
  program: ChildProcess;
  end(): Promise<void>;
}

interface SoundServerNeeds {
  /** Where its sockets come. */
  folder: string;
  /** The output that it begins with, and the module that brings it, as `pactl load-module` takes it. */
  firstOutput: { name: string; module: string };
  start(program: string, args: string[], environment?: NodeJS.ProcessEnv): StartedProgram;
  /** Runs `pactl`, and answers what that says. */
  control(...args: string[]): string;
}

export function startSoundServer(needs: SoundServerNeeds): Promise<SoundServer> {
  // Those of one that has ended would be taken for its own.
  for (const socket of ['bus', 'pipewire-0', 'pulse/native']) {
    rmSync(path.join(needs.folder, socket), { force: true });
  }
  const hasPulseAudio = spawnSync('pulseaudio', ['--version']).status === 0;
  return hasPulseAudio ? startPulseAudio(needs) : startPipeWire(needs);
}

async function startPulseAudio(needs: SoundServerNeeds): Promise<SoundServer> {
  const { folder, firstOutput, start, control } = needs;
  const modules = ['module-native-protocol-unix', firstOutput.module];
  const loaded = modules.flatMap((module) => ['-L', module]);
  const { end } = start('pulseaudio', ['-n', '--exit-idle-time=-1', ...loaded]);
  await until('the sound server', () => existsSync(path.join(folder, 'pulse/native')));
  return {
    standStill: (output, does) => void control('suspend-sink', output, does ? '1' : '0'),
    end,
  };
}

async function startPipeWire(needs: SoundServerNeeds): Promise<SoundServer> {
  const { folder, firstOutput, start, control } = needs;
  const bus = `unix:path=${folder}/bus`;
  const apart = {
    // Neither the settings of this user …
    XDG_CONFIG_HOME: folder,
    XDG_STATE_HOME: folder,
    // … nor the computer's own sound cards and headsets.
    ALSA_CONFIG_PATH: '/dev/null',
    DBUS_SYSTEM_BUS_ADDRESS: bus,
    DBUS_SESSION_BUS_ADDRESS: bus,
  };
  const settings = path.join(folder, 'pipewire/pipewire.conf.d');
  mkdirSync(settings, { recursive: true });
  // In shorter periods, a busy machine leaves some out.
  const periods = 'context.properties = { default.clock.min-quantum = 1024 }';
  writeFileSync(path.join(settings, 'periods.conf'), periods);

  /** Each is there with its socket, and needs those before it. */
  async function bring(
    socket: string,
    program: string,
    ...args: string[]
  ): Promise<StartedProgram> {
    const started = start(program, args, apart);
    await until(program, () => existsSync(path.join(folder, socket)));
    return started;
  }
  const busArgs = ['--session', '--nofork', '--nopidfile', `--address=${bus}`];
  const programs = [await bring('bus', 'dbus-daemon', ...busArgs)];
  const pipeWire = await bring('pipewire-0', 'pipewire');
  programs.push(pipeWire, start('wireplumber', [], apart));
  programs.push(await bring('pulse/native', 'pipewire-pulse'));
  control('load-module', ...firstOutput.module.split(' '));
  await until('the output', () => control('get-default-sink').trim() === firstOutput.name);
  return {
    standStill: (_output, does) => void pipeWire.program.kill(does ? 'SIGSTOP' : 'SIGCONT'),
    async end() {
      // One that stands still doesn't end.
      pipeWire.program.kill('SIGCONT');
      await Promise.all(programs.map(({ end }) => end()));
    },
  };
}
