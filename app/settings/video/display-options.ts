import type { VideoDisplay } from '../../bridge/requests/video';
import type { VideoOutputProfile } from '../../morvane-core/settings/profiles';
import { findNamedDisplay } from '../../morvane-core/video/named-display';

/** The displays that an output can stand on. */

/** A row of an output's display list. */
export interface DisplayOption {
  /** Its number among the displays; 0 while it isn't connected. */
  index: number;
  /** What the output stores as its display. */
  value: string;
  label: string;
  /**
   * That of the display. While the display isn't connected, an output keeps the one that it has.
   */
  resolution: string;
  refreshRate: number;
  isConnected: boolean;
  /** That of the system; empty while the display isn't connected. */
  id: string;
}

/** The connected displays as far as they are known. */
export interface DisplayCatalog {
  displays: readonly VideoDisplay[];
  isScanning: boolean;
}

/** The browser tells no refresh rate of displays. */
const REFRESH_RATE = 60;

type Placed = Pick<VideoOutputProfile, 'display' | 'displayId' | 'resolution' | 'refreshRate'>;

function connectedOptions({ displays }: DisplayCatalog): DisplayOption[] {
  return displays.map(({ id, index, label, bounds }) => {
    const [width, height] = [Math.max(1, bounds.width), Math.max(1, bounds.height)];
    const name = label.replace(' (Main)', ' (Primary)');
    return {
      index,
      value: `Display ${index}`,
      label: `${name} — ${width} × ${height} @ ${REFRESH_RATE} Hz`,
      resolution: `${width}x${height}`,
      refreshRate: REFRESH_RATE,
      isConnected: true,
      id,
    };
  });
}

/** All connected displays, and the output's own when that isn't among them. */
export function videoDisplayOptionsForOutput(
  output: Placed,
  catalog: DisplayCatalog,
): DisplayOption[] {
  const connected = connectedOptions(catalog);
  const saved = output.display;
  if (findNamedDisplay(output, connected)) return connected;
  const waiting = catalog.isScanning ? 'Scanning displays...' : `${saved} — Not Checked`;
  const missing: DisplayOption = {
    index: 0,
    value: saved,
    label: connected.length > 0 ? `${saved} — Missing` : waiting,
    resolution: output.resolution,
    refreshRate: output.refreshRate,
    isConnected: false,
    id: '',
  };
  return [...connected, missing];
}

/** The option that stands for what the output has stored. */
export function selectedVideoDisplayOption(
  output: Placed,
  options: readonly DisplayOption[],
): DisplayOption | undefined {
  const connected = options.filter(({ isConnected }) => isConnected);
  return findNamedDisplay(output, connected) ?? options.find(({ isConnected }) => !isConnected);
}

/**
 * The output, marked by whether its display is connected; the same object when it is marked right.
 */
export function applyVideoDisplayStatus<Output extends VideoOutputProfile>(
  output: Output,
  catalog: DisplayCatalog,
): Output {
  const deviceAvailable = findNamedDisplay(output, catalog.displays) !== undefined;
  const status = deviceAvailable ? 'Ready' : 'Display Not Found';
  const isKnown = output.deviceAvailable === deviceAvailable && output.status === status;
  return isKnown ? output : { ...output, status, deviceAvailable };
}

/** For a new output: a free display as large as the last output's, else any free one, else the first. */
export function chooseDisplayForNewOutput(
  outputs: readonly Placed[],
  catalog: DisplayCatalog,
): DisplayOption | undefined {
  const connected = connectedOptions(catalog);
  const taken = outputs.map((output) => findNamedDisplay(output, connected));
  const free = connected.filter((option) => !taken.includes(option));
  const resolution = outputs.at(-1)?.resolution;
  return free.find((option) => option.resolution === resolution) ?? free[0] ?? connected[0];
}
