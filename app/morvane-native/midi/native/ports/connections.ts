import type { Result } from '../../../../bridge/request';
import type { Clock } from '../../../../morvane-core/clock';
import { errorText } from '../../../../morvane-core/error-text';
import type { Port } from './port-names';

/**
 * Short enough to see a device go whose plug is loose. It comes back under the same name: unnoticed,
 * it would stay silent for the rest of the show.
 */
const LOOK_AGAIN_MS = 250;

export type OpenedPort = Result<{ deviceId: string; deviceName: string }>;

export interface Connections {
  open(id: string): OpenedPort;
  isOpen(id: string): boolean;
  close(id: string): void;
  closeAll(): void;
  /** The connection broke by itself. */
  lost(id: string): void;
}

interface ConnectionsNeeds {
  what: 'input' | 'output';
  clock: Clock;
  list(): Port[];
  /** Throws when it fails. */
  connect(port: Port): void;
  disconnect(id: string): void;
}

/** Keeps ports connected that somebody opened, also when their device is plugged in again. */
export function createConnections(needs: ConnectionsNeeds): Connections {
  const { what, clock, list, connect, disconnect } = needs;
  /** By id, the system's name of the port that it is connected to; null while unplugged. */
  const open = new Map<string, string | null>();
  let stopLooking: (() => void) | null = null;

  function link(port: Port): void {
    if (open.get(port.id) === port.system.name) return;
    unlink(port.id);
    connect(port);
    open.set(port.id, port.system.name);
  }

  function unlink(id: string): void {
    if (!open.get(id)) return;
    open.set(id, null);
    disconnect(id);
  }

  function lookAgain(): void {
    const ports = new Map(list().map((port) => [port.id, port]));
    for (const id of open.keys()) {
      const port = ports.get(id);
      try {
        if (port) link(port);
        else unlink(id);
      } catch {
        // Not ready yet; the next look tries again.
      }
    }
  }

  function close(id: string): void {
    unlink(id);
    open.delete(id);
    if (open.size > 0) return;
    stopLooking?.();
    stopLooking = null;
  }

  return {
    open(id) {
      const port = list().find((port) => port.id === id);
      if (!port) return { ok: false, error: `The MIDI ${what} "${id}" is not connected.` };
      try {
        link(port);
      } catch (error) {
        const why = `The MIDI ${what} "${id}" can't be opened. If another program uses it, close it there.`;
        return { ok: false, error: `${why} (${errorText(error)})` };
      }
      stopLooking ??= clock.every(LOOK_AGAIN_MS, lookAgain);
      return { ok: true, deviceId: id, deviceName: id };
    },
    isOpen: (id) => open.has(id),
    close,
    closeAll() {
      for (const id of [...open.keys()]) close(id);
    },
    lost: unlink,
  };
}
