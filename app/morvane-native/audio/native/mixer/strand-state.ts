import { type Passes, type Place, WHOLE_FILE } from '../../../../morvane-core/sound/passes';
import { GainMatrix } from './gain-matrix';
import { type Listened, type MonitorWriter, UNHEARD } from './monitor';
import { type Coefficients, NOTHING_RINGS, type Ringing } from './peaking-filter';

/**
 * All that is known of a strand at one frame, but for the sound itself. It is copied whole, so what is
 * added here holds for all that copies a strand.
 */
export interface StrandState {
  eq: Coefficients | null;
  monitor: MonitorWriter | null;
  listened: Listened;
  gains: GainMatrix;
  /** Frames until the gains reach their targets. */
  rampLeft: number;

  passes: Passes;
  /** The next frame to be heard; the last place when all passes are through. */
  place: Place;
  /** Goes up with every stretch that was heard to its end. */
  turns: number;
  ended: boolean;
  /** It moves on from now on, whether or not its sound is there. */
  begun: boolean;

  ringing: Ringing;
  volume: number;
  volumeStep: number;
  /** Falls to 0 where the sound breaks off by itself, and rises where it sets in again. */
  edge: number;
}

/**
 * Each block copies the state of each voice. Field by field that takes an eighth of the time of a
 * spread, and the compiler sees to it that none is missing.
 */
export const copyOf = (state: StrandState): StrandState => ({
  eq: state.eq,
  monitor: state.monitor,
  listened: state.listened,
  gains: state.gains,
  rampLeft: state.rampLeft,
  passes: state.passes,
  place: state.place,
  turns: state.turns,
  ended: state.ended,
  begun: state.begun,
  ringing: state.ringing,
  volume: state.volume,
  volumeStep: state.volumeStep,
  edge: state.edge,
});

export const UNTOUCHED = {
  eq: null,
  monitor: null,
  listened: UNHEARD,
  gains: GainMatrix.silent,
  rampLeft: 0,
};
export const AT_THE_BEGINNING = {
  passes: WHOLE_FILE,
  place: { stretch: 0, frame: 0, made: 0 },
  turns: 0,
  ended: false,
  begun: false,
};
/** The next frame sounds at full level, and nothing of what was heard before rings on. */
export const AFRESH = { ringing: NOTHING_RINGS, volume: 1, volumeStep: 0, edge: 1 };
