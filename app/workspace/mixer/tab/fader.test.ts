/*
 * Drives a fader with key events against a real show and checks the stored level after each step.
 * It pins down when key presses continue one undo step, when they cancel it and when a new one
 * begins.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openShow } from '../../../../test/support/run-show';
import { bindFader } from './fader';

test('keys bring a fader back to where it began, also behind undo and redo', () => {
  const { services, cue } = openShow({ cues: [{ number: 'song', type: 'Audio' }] });
  const { show, cueList, mixer } = services;
  // Never matching ':active' makes each input count as coming from keys, so it goes to the
  // selected cue.
  const fader = Object.assign(new EventTarget(), { valueAsNumber: 0, matches: () => false });
  const level = () => mixer.getEffectiveCueSourceMixerDb(cue('song'));
  bindFader(services, fader as unknown as HTMLInputElement, {
    of: level,
    store: (db, song) => mixer.setCueSourceMixerDb(song, db),
  });
  const press = (db: number) => {
    fader.valueAsNumber = db;
    for (const type of ['keydown', 'input']) fader.dispatchEvent(new Event(type));
    assert.equal(level(), db);
  };
  cueList.selectCue(cue('song'));
  mixer.setCueSourceMixerDb(cue('song'), -3);
  mixer.setCueSourceMixerDb(cue('song'), 0);
  press(-1);
  press(-2);
  show.undoCueEdit();
  show.redoCueEdit();
  assert.equal(level(), -2);
  press(-1);
  press(0);
  // The fader is back where it began, so undo takes back what came before.
  show.undoCueEdit();
  // The level is now -3 while the gesture ended at 0, so the next press starts a new gesture from
  // -3.
  assert.equal(level(), -3);
  press(-1);
  press(0);
});
