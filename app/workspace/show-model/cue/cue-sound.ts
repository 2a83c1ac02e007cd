import type { AnyRecord } from '../../../bridge/request';
import {
  asStored,
  type FieldsOf,
  type Reader,
  readerOfFields,
  readerOfList,
  readNumber,
  readText,
} from '../../../morvane-core/settings/field-readers';
import { normalizeDbValue, readDb } from '../../../morvane-core/sound/levels';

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

/** A cue's table of outputs as it was stored; older versions have other names for its fields. */
export const readMixerOutputRows: Reader<MixerOutputRoute[]> = asStored(
  readerOfList(
    readerOfFields<MixerOutputRoute & { left: string; right: string; db: number }>({
      output: readNumber,
      name: readText,
      leftSource: readText,
      left: readText,
      rightSource: readText,
      right: readText,
      gainDb: readDb,
      db: readDb,
    }),
  ),
);

/**
 * Makes sense of one row of a table of outputs, whatever version wrote it. `usual` are the sources
 * of a row that names none.
 */
export function readMixerOutputRoute(
  row: Readonly<AnyRecord>,
  output: number,
  usual: { left: string; right: string },
): MixerOutputRoute {
  return {
    output,
    name: readText(row.name) || `Out ${output}`,
    leftSource: readText(row.leftSource) ?? readText(row.left) ?? usual.left,
    rightSource: readText(row.rightSource) ?? readText(row.right) ?? usual.right,
    gainDb: normalizeDbValue(row.gainDb ?? row.db, 0),
  };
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

const ROUTING = {
  outputDeviceId: readText,
  inputDeviceId: readText,
  inputChannels: readText,
  /** The output that took the place of a missing one. */
  outputProfileFallback: asStored<{
    persisted?: boolean;
    fromProfileId?: string;
    toProfileId?: string;
  }>(),
  sourceChannels: asStored<SourceChannel[]>(),
  sourceChannelMode: asStored<'mono' | 'stereo'>(),
  sourceChannelCount: asStored<number>(),
  routingMatrix: asStored<RoutingMatrix>(),
  assignments: asStored<RoutingMatrix['assignments']>(),
  /** Where the cue is seen, in older shows. */
  videoOutput: readText,
};

/** Where a cue is heard, once more. The first three fields repeat the cue's own. */
export interface CueRouting extends FieldsOf<typeof ROUTING> {}

export const readCueRouting: Reader<CueRouting> = readerOfFields(ROUTING);
