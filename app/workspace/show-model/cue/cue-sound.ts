/** What a cue stores about its sound. */

/** Which channels of the source reach one output. */
export interface MixerOutputRoute {
  /** From 1. */
  output: number;
  name: string;
  /** "0" nothing, "1" the source's left or only channel, "2" its right one. */
  leftSource: string;
  rightSource: string;
  /** -60 is silence. */
  gainDb: number;
}

export interface SourceChannel {
  id: 'M' | 'L' | 'R';
  label: string;
  sourceIndex: number;
}

/** The outputs that each channel of the source is assigned to. */
export interface RoutingMatrix {
  version: string;
  mode: 'mono' | 'stereo';
  sourceChannels: SourceChannel[];
  assignments: { [channel in SourceChannel['id']]?: number[] };
}
