import { withPlainDigits } from '../../../morvane-core/time-text';
import type { Cue, CueFields, MixerOutputRoute } from '../../show-model';
import {
  getCueOutputAssignment,
  getOutputRoute,
  getStoredRows,
  isMonoSource,
  outputOfRow,
} from '../levels/routes';

/** What one control of the Mixer tab writes into a cue: its own value, and where older readers look for it. */

/**
 * Changes one output in the cue's table. All else stays as it is stored. `name` is what the output
 * is called by now, for a table that doesn't have it yet.
 */
export function changeMixerOutput(
  cue: Cue,
  output: number,
  change: Partial<Omit<MixerOutputRoute, 'output'>>,
  name: string,
): CueFields {
  const rows = getStoredRows(cue) as readonly MixerOutputRoute[];
  const at = rows.findIndex((row) => outputOfRow(row) === output);
  const usual = () => ({ ...getOutputRoute(cue, output), name });
  const row = { ...(rows[at] ?? usual()), ...change } as MixerOutputRoute;
  const outputRoutes =
    at < 0 ? [...rows, row] : rows.map((one, index) => (index === at ? row : one));
  const { gainDb } = change;
  const trims = gainDb !== undefined && {
    outputTrims: { ...cue.mixer?.outputTrims, [output]: gainDb },
  };
  return { mixerOutputRouting: outputRoutes, mixer: { ...cue.mixer, outputRoutes, ...trims } };
}

/** Sends one side of the source to an output, by the text that was typed; "0" is none. */
export function assignSource(cue: Cue, side: 'Left' | 'Right', text: string): CueFields {
  const assigned = { [`mixerAssign${side}`]: text };
  return { ...assigned, ...routingFoundation({ ...cue, ...assigned }) };
}

/** The number of a channel or an output that was typed; undefined for what is none, such as "P". */
export function readTypedChannel(text: string): string | undefined {
  const digits = withPlainDigits(text).replace(/\D/g, '');
  return digits === '' && text !== '' ? undefined : digits;
}

/** What a strip's source box makes of it: "0" for none, "1" for left, "2" for right. */
export function normalizeMixerRouteInput(channel: string): string {
  return String(Math.min(2, Number(channel)));
}

/** The matrix that follows from a cue's fields, in all its places. */
function routingFoundation(cue: Cue): CueFields {
  const isMono = isMonoSource(cue);
  const { left, right } = getCueOutputAssignment(cue);
  const listOf = (output: number) => (output > 0 ? [output] : []);
  const mode = isMono ? 'mono' : 'stereo';
  const assignments = isMono ? { M: listOf(left) } : { L: listOf(left), R: listOf(right) };
  const sourceChannels = isMono
    ? [{ id: 'M', label: 'Mono', sourceIndex: 1 } as const]
    : [
        { id: 'L', label: 'Left', sourceIndex: 1 } as const,
        { id: 'R', label: 'Right', sourceIndex: 2 } as const,
      ];
  const foundation = {
    sourceChannels,
    sourceChannelMode: mode,
    sourceChannelCount: sourceChannels.length,
    routingMatrix: { version: '9A.1', mode, sourceChannels, assignments },
  } as const;
  return { ...foundation, routing: { ...cue.routing, ...foundation, assignments } };
}
