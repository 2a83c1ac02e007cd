import { Input } from '@julusian/midi/lazy';
import type { Clock } from '../../../../morvane-core/clock';
import { type Connections, createConnections } from './connections';
import { LOOPBACK, namePorts } from './port-names';
import { openSystemPort, systemPorts } from './system-ports';

const CLOCK = 0xf8;

/** `receive` gets each message of the open inputs, but for those of the loopback port. */
export function createInputs(
  clock: Clock,
  receive: (id: string, message: Uint8Array) => void,
): Connections {
  const connected = new Map<string, Input>();
  return createConnections({
    what: 'input',
    clock,
    list: () => namePorts(systemPorts('inputs')),
    connect({ id, system }) {
      if (id === LOOPBACK) return;
      const input = new Input();
      // The library would leave out time code together with the MIDI clock, so the next line does
      // that.
      input.ignoreTypes(true, false, true);
      input.on('messageBuffer', (_sinceLast, data) => data[0] !== CLOCK && receive(id, data));
      openSystemPort(input, system);
      connected.set(id, input);
    },
    disconnect(id) {
      connected.get(id)?.destroy();
      connected.delete(id);
    },
  });
}
