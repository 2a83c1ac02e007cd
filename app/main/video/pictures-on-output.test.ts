/*
 * Plays short scripts of steps on the record of one output's pictures and notes which steps are
 * answered as the first picture of a start. The record is passed from step to step, since the
 * functions return a new one instead of changing it.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { addPicture, callAgain, noPictures, readyPicture, without } from './pictures-on-output';

/** Behind a film stands the number of its start. `call 1 3`: the third start calls for the first one's. */
const cases: [what: string, steps: string, first: string][] = [
  ['each GO', 'show a 1, show b 2', 'a b'],
  ['a Playlist', 'show a 1, end a, show b 1', 'a'],
  ['a song before the film', 'show song 1 unseen, show film 1', 'film'],
  ['a film that loads longer than the next GO takes', 'load a 1, show b 2, ready a', 'b'],
  ['GO for a film that slides cover', 'show a 1, call 1 2, end a, show b 2', 'a call'],
  ['GO for a film that still loads', 'load a 1, call 1 2, ready a', 'a'],
  ['GO for a group between two films', 'show a 1, end a, call 1 2, show b 2', 'a b'],
  ['GO for a film that has left this output', 'show a 1, show b 2, call 7 8', 'a b'],
];

test('the first film that a start leads to on an output comes in front there', () => {
  for (const [what, steps, expected] of cases) {
    let pictures = noPictures;
    const first: string[] = [];
    for (const step of steps.split(', ')) {
      // For `call` the second word is the start that is called again, and the third the one that
      // calls.
      const [does, id = '', number, unseen] = step.split(' ');
      const start = Number(number);
      if (does === 'load' || does === 'show') {
        pictures = addPicture(pictures, { id, start, isVisible: true });
      }
      if (does === 'end') pictures = without(pictures, id);
      // Loading alone brings nothing to the front; that is decided when the picture is ready.
      if (does === 'load' || does === 'end') continue;
      const change =
        does === 'call'
          ? callAgain(pictures, { starts: [Number(id)], by: start })
          : readyPicture(pictures, id, !unseen);
      pictures = change.pictures;
      // In `show a 1, call 1 2, end a, show b 2` the call raises the latest start to 2, so b, also
      // of start 2, is not first: `a call`.
      if (change.isFirst) first.push(does === 'call' ? does : id);
    }
    assert.equal(first.join(' '), expected, what);
  }
});
