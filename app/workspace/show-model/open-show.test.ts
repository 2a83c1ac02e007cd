import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Cue } from './cue';
import { createShowModel } from './open-show';
import type { ShowChange } from './show';

function cue(id: string): Cue {
  return { id, number: id, name: id, type: 'Hold', notes: '', color: '#8b949e', armed: true };
}

function openShow(ids = '') {
  const log: string[] = [];
  const show = createShowModel({ log: (line) => log.push(line) });
  const names = (list = show.active) => list.cues.map(({ id }) => id).join('');
  show.edit({ unsaved: false }, (write) => write.rows(show.active, [...ids].map(cue)));
  return { show, log, names };
}

test('one step is announced once, whatever it does', () => {
  const { show, names } = openShow('abc');
  const [a, b, c] = show.active.cues as [Cue, Cue, Cue];
  const heard: (readonly ShowChange[])[] = [];
  show.onChange((changes) => heard.push(changes));

  const answer = show.edit({}, (write) => {
    write.cue(b, { notes: 'late' });
    show.edit({}, () => write.rows(show.active, [c, a, b]));
    return b.notes;
  });

  assert.equal(answer, 'late');
  assert.equal(names(), 'cab');
  assert.deepEqual(heard, [
    [
      { what: 'rows', list: show.active },
      { what: 'cue', list: show.active, cue: b },
      { what: 'file' },
    ],
  ]);
  assert.equal(show.file.saved, false);
});
