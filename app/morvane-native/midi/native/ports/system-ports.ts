import { Input, Output } from '@julusian/midi/lazy';

type Names = Pick<Input, 'getPortCount' | 'getPortName'>;

let names: { inputs: Names; outputs: Names } | null | undefined;

/** The names of the machine's ports, by their numbers. */
export function systemPorts(direction: 'inputs' | 'outputs'): string[] {
  // A machine without MIDI is asked once: each attempt prints an error of its own.
  if (names === undefined) {
    try {
      names = { inputs: new Input(), outputs: new Output() };
    } catch {
      names = null;
    }
  }
  const ports = names?.[direction];
  return Array.from({ length: ports?.getPortCount() ?? 0 }, (_, i) => ports?.getPortName(i) ?? '');
}

/**
 * Opens the port of that number, unless the ports have changed since it was looked up. When it
 * fails, `port` is let go: each holds a connection to the system, of which there are only so many.
 */
export function openSystemPort(
  port: Input | Output,
  { name, number }: { name: string; number: number },
): void {
  try {
    if (port.getPortName(number) === name) port.openPort(number);
    if (!port.isPortOpen()) throw new Error('It has just been unplugged.');
  } catch (error) {
    port.destroy();
    throw error;
  }
}
