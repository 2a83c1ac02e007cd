import {
  readerOfFields,
  readerOfList,
  readNumber,
  readText,
} from '../../../morvane-core/settings/field-readers';
import { normalizeDbValue, readDb } from '../../../morvane-core/sound/levels';
import type { StoredRecord } from './stored-fields';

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
export const readMixerOutputRows = readerOfList(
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
);

/**
 * Makes sense of one row of a table of outputs, whatever version wrote it. `usual` are the sources
 * of a row that names none.
 */
export function readMixerOutputRoute(
  row: StoredRecord,
  output: number,
  usual: { left: string; right: string },
): MixerOutputRoute {
  return {
    output,
    name: String(row.name || `Out ${output}`),
    leftSource: String(row.leftSource ?? row.left ?? usual.left),
    rightSource: String(row.rightSource ?? row.right ?? usual.right),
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
