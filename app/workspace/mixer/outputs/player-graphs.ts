import { getCueProcessorNativePayload } from '../../../morvane-core/sound/processor-effects';
import type { ActiveCue } from '../../playback';
import type { Needs } from '../../services';
import type { PlayerOutput } from '..';
import { cannotOpen, findPlayerOutput } from './player-output';

export interface StereoGains {
  left: number;
  right: number;
}

/** The standard engine: each cue's player has its own way to its device, with a gain for each side. */
export interface PlayerGraphs {
  /** Rejects when the cue's output can't be opened: no other one takes its place. */
  connect(active: ActiveCue): Promise<void>;
  disconnect(active: ActiveCue): void;
  /** Brings the player to its present gains and EQ. Does nothing for a cue without one. */
  refresh(active: ActiveCue, rampMs?: number): void;
  /** Lets the cue sound again after its device had fallen asleep. */
  wake(active: ActiveCue): Promise<void>;
  /** Whether the cue's device takes sound, in the browser's words; null without a player. */
  getContextState(active: ActiveCue): AudioContextState | null;
  /** How loud the cue is now, linear. */
  getLevel(active: ActiveCue): StereoGains;
  /** How loud the cue's file is, before any gain of the cue. */
  getSourceLevel(active: ActiveCue): StereoGains;
  /** Hears the cue behind its EQ; null for one that something else plays. */
  getSpectrum(active: ActiveCue): AnalyserNode | null;
}

interface Graph {
  context: AudioContext;
  input: AudioNode;
  eq: BiquadFilterNode;
  spectrum: AnalyserNode;
  left: Side;
  right: Side;
}

interface Side {
  gain: GainNode;
  meter: AnalyserNode;
}

const RAMP_MS = 20;
/** A player has ended before its last samples have left the graph for the device. */
const DRAIN_MS = 300;
const METER_FRAMES = 2048;
/** How fast the EQ approaches a new setting, without a click. */
const EQ_SECONDS = 0.012;

export function createPlayerGraphs(
  services: Needs<'bridge' | 'clock' | 'settings'>,
  gainsOf: (active: ActiveCue) => StereoGains,
): PlayerGraphs {
  const graphs = new WeakMap<ActiveCue, Graph>();
  const samples = new Float32Array(METER_FRAMES);

  function levelOf({ meter }: Side): number {
    meter.getFloatTimeDomainData(samples);
    return samples.reduce((peak, sample) => Math.max(peak, Math.abs(sample)), 0);
  }

  function levels(active: ActiveCue, of: (side: Side) => number): StereoGains {
    const graph = graphs.get(active);
    return graph ? { left: of(graph.left), right: of(graph.right) } : { left: 0, right: 0 };
  }

  return {
    async connect(active) {
      const { player } = active;
      if (!player) return;
      const graph = createGraph();
      graphs.set(active, graph);
      await bind(graph.context, await findPlayerOutput(active, services));
      if (graphs.get(active) !== graph) return;
      setGains(graph, gainsOf(active), 0);
      setEq(graph, active, 0);
      // Once a graph has taken a player, nothing gives it back: so this comes last.
      graph.context.createMediaElementSource(player).connect(graph.input);
    },

    disconnect(active) {
      const graph = graphs.get(active);
      if (graph) services.clock.after(DRAIN_MS, () => graph.context.close());
      graphs.delete(active);
    },

    refresh(active, rampMs = RAMP_MS) {
      const graph = graphs.get(active);
      if (!graph) return;
      setGains(graph, gainsOf(active), rampMs);
      setEq(graph, active, EQ_SECONDS);
    },

    async wake(active) {
      const context = graphs.get(active)?.context;
      if (context && context.state !== 'closed') await context.resume();
    },

    getContextState: (active) => graphs.get(active)?.context.state ?? null,

    getLevel: (active) =>
      levels(active, (side) =>
        side.gain.gain.value > 0 ? levelOf(side) * side.gain.gain.value : 0,
      ),
    getSourceLevel: (active) => levels(active, levelOf),

    getSpectrum: (active) => graphs.get(active)?.spectrum ?? null,
  };
}

function createGraph(): Graph {
  const context = new AudioContext();
  // A mono file sounds on both sides, and of more than two channels nothing is lost.
  const input = new GainNode(context, { channelCount: 2, channelCountMode: 'explicit' });
  const splitter = new ChannelSplitterNode(context, { numberOfOutputs: 2 });
  const merger = new ChannelMergerNode(context, { numberOfInputs: 2 });
  const eq = new BiquadFilterNode(context, { type: 'peaking', gain: 0 });
  const spectrum = new AnalyserNode(context, {
    fftSize: 4096,
    smoothingTimeConstant: 0.72,
    minDecibels: -96,
    maxDecibels: -12,
  });
  input.connect(eq).connect(splitter);
  eq.connect(spectrum);
  merger.connect(context.destination);
  const side = (channel: number): Side => {
    const gain = new GainNode(context, { gain: 0 });
    const meter = new AnalyserNode(context, { fftSize: METER_FRAMES });
    splitter.connect(gain, channel);
    gain.connect(merger, 0, channel);
    splitter.connect(meter, channel);
    return { gain, meter };
  };
  return { context, input, eq, spectrum, left: side(0), right: side(1) };
}

function setGains({ context, left, right }: Graph, gains: StereoGains, rampMs: number): void {
  const now = context.currentTime;
  const setGain = ({ gain: { gain } }: Side, value: number) => {
    gain.cancelScheduledValues(now);
    gain.setValueAtTime(gain.value, now);
    gain.linearRampToValueAtTime(value, now + rampMs / 1000);
  };
  setGain(left, gains.left);
  setGain(right, gains.right);
}

function setEq({ context, eq }: Graph, { cue }: ActiveCue, seconds: number): void {
  const { enabled, frequency, gainDb, q } = getCueProcessorNativePayload(cue);
  const approach = (parameter: AudioParam, value: number) => {
    if (seconds === 0) parameter.value = value;
    else if (value !== Math.fround(parameter.value))
      parameter.setTargetAtTime(value, context.currentTime, seconds);
  };
  approach(eq.frequency, frequency);
  approach(eq.Q, q);
  approach(eq.gain, enabled ? gainDb : 0);
}

/** Lets the context sound on the cue's output. */
async function bind(
  context: AudioContext & { setSinkId?(deviceId: string): Promise<void> },
  { deviceId, profileName }: PlayerOutput,
): Promise<void> {
  try {
    await context.setSinkId?.(deviceId);
    await context.resume();
  } catch (error) {
    if (context.state === 'closed') return;
    throw cannotOpen(profileName, error);
  }
}
