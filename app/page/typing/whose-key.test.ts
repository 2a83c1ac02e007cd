import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type Focus, IDLE, type KeyOwner, loseFocus, type Press, takeKey } from './whose-key';

/** After a pause in seconds, a key is pressed with the focus there, and is for this owner. */
type Key = [pause: number, press: Press, focus: Focus, owner: KeyOwner];
/** After a pause, the field goes. */
type Gone = [pause: number];

const WRITTEN: Key[] = [
  [60, 'letter', 'text', 'text'],
  [60, 'blank', 'text', 'text'],
  [0, 'letter', 'text', 'text'],
];
const GONE: (Key | Gone)[] = [...WRITTEN, [60], [4, 'letter', 'nothing', 'text']];
const TABBED: Key[] = [...WRITTEN, [0, 'tab', 'text', 'text']];

const evenings: Record<string, (Key | Gone)[]> = {
  'nobody writes': [
    [0, 'letter', 'nothing', 'command'],
    [0, 'blank', 'command', 'command'],
    [0, 'blank', 'read-only', 'read-only'],
    [0, 'letter', 'nothing', 'command'],
    [0, 'blank', 'box', 'box'],
  ],
  'a text is ended': [...WRITTEN, [0, 'end', 'text', 'text'], [0, 'blank', 'nothing', 'command']],
  'a field is gone until a rest': [
    ...GONE,
    [4, 'blank', 'nothing', 'text'],
    [4, 'letter', 'nothing', 'text'],
    [5, 'letter', 'nothing', 'command'],
    [0, 'blank', 'nothing', 'command'],
  ],
  'a field is gone until the second of two blanks': [
    ...GONE,
    [0, 'blank', 'nothing', 'text'],
    [0, 'blank', 'nothing', 'command'],
    [0, 'letter', 'nothing', 'command'],
  ],
  'a field is gone until its text is ended': [
    ...GONE,
    [0, 'end', 'nothing', 'text'],
    [0, 'end', 'nothing', 'command'],
  ],
  'a text goes on behind a Tab until a rest': [
    ...TABBED,
    [4, 'letter', 'box', 'text'],
    [4, 'blank', 'nothing', 'text'],
    [5, 'end', 'nothing', 'command'],
    [0, 'letter', 'nothing', 'command'],
  ],
  'a rest comes behind a Tab': [...TABBED, [5, 'letter', 'box', 'command']],
  'GO comes behind a Tab': [
    ...TABBED,
    [0, 'blank', 'nothing', 'command'],
    [0, 'letter', 'nothing', 'command'],
  ],
  'a Tab leads to the next field': [
    ...TABBED,
    [0, 'letter', 'list', 'list'],
    [0, 'tab', 'list', 'list'],
    [0, 'letter', 'text', 'text'],
  ],
};

for (const [evening, steps] of Object.entries(evenings)) {
  test(`whose the keys are when ${evening}`, () => {
    let now = 0;
    let hands = IDLE;
    for (const [step, [pause, press, focus, owner]] of steps.entries()) {
      now += pause * 1000;
      if (press && focus) {
        const taken = takeKey(hands, press, focus, now);
        assert.equal(taken.owner, owner, `step ${step + 1}`);
        hands = taken.hands;
      } else hands = loseFocus(hands, now);
    }
  });
}
