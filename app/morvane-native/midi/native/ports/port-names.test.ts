/*
 * Checks that ids leave out the address at the end of a system name and number equal names.
 */
import assert from 'node:assert/strict';
import test from 'node:test';
import { namePorts } from './port-names';

test('a port keeps its id when other devices are plugged in', () => {
  const ids = (names: string[]) => namePorts(names).map(({ id }) => id);
  assert.deepEqual(ids(['Pad:Pad MIDI 1 20:0', 'Keys:Keys MIDI 1 24:0']), [
    'Tavolen Loopback',
    'Pad:Pad MIDI 1',
    'Keys:Keys MIDI 1',
  ]);
  // Keys has moved from 24:0 to 28:0 and keeps its id; its twin gets "(2)".
  const more = ['Box:Box MIDI 1 20:0', 'Keys:Keys MIDI 1 28:0', 'Keys:Keys MIDI 1 32:0'];
  assert.deepEqual(ids(['RtMidi Input Client:RtMidi Input 129:0', ...more]), [
    'Tavolen Loopback',
    'Box:Box MIDI 1',
    'Keys:Keys MIDI 1',
    'Keys:Keys MIDI 1 (2)',
  ]);
});
