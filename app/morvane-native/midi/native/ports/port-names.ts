export const LOOPBACK = 'Tavolen Loopback';

export interface Port {
  /** What the operator reads, and what shows and settings keep. */
  id: string;
  /** The system's own name and number, which are good for connecting alone. */
  system: { name: string; number: number };
}

/** Another program's end of a connection; nothing can be sent there or heard from it. */
const endOfConnection = /^RtMidi (Input|Output) Client:RtMidi (Input|Output)\b/;
/** ALSA ends a name with an address, which depends on what else is plugged in. */
const address = / \d+:\d+$/;

/** The loopback port and the machine's. Ids come from names alone, so they outlast replugging. */
export function namePorts(systemNames: readonly string[]): Port[] {
  const equal = new Map<string, number>([[LOOPBACK, 1]]);
  const ports: Port[] = [{ id: LOOPBACK, system: { name: LOOPBACK, number: -1 } }];
  for (const [number, systemName] of systemNames.entries()) {
    if (endOfConnection.test(systemName)) continue;
    const name = systemName.replace(address, '').trim() || 'MIDI';
    const count = (equal.get(name) ?? 0) + 1;
    equal.set(name, count);
    ports.push({
      id: count === 1 ? name : `${name} (${count})`,
      system: { name: systemName, number },
    });
  }
  return ports;
}
