/*
 * Runs the list builders of the Routing tab on a few invented outputs and compares the choices
 * they return. The first test covers audio and video outputs, also where the cue's own output
 * isn't in the list, and the second covers the channels of an input.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { AudioProfile, VideoOutputProfile } from '../../../morvane-core/settings/profiles';
import { buildAudioChannelOptions, getAudioOutputChoices, getVideoOutputChoices } from './choices';

const profile = (id: string, systemDevice: string, more: Partial<AudioProfile> = {}) =>
  ({ id, name: id, systemDevice, systemDeviceId: systemDevice, ...more }) as AudioProfile;

test('the lists offer what there is, and what the cue has', () => {
  const outputs = [
    profile('main', 'default'),
    profile('pa', 'Desk', { status: 'Offline' }),
    profile('foldback', 'Amp'),
  ];
  // The callback decides what is offline: here that is foldback, whatever a profile has stored.
  const texts = (reference: string) =>
    getAudioOutputChoices(outputs, reference, ({ id }) => id === 'foldback').map(
      ({ text }) => text,
    );
  // The stored 'Offline' of pa leaves no mark, and main stays out while the cue doesn't use it.
  assert.deepEqual(texts('pa'), ['Select Audio Output', 'pa - Desk', 'foldback - Amp (Offline)']);
  // Once the cue uses main it is offered too: the entry for none and three outputs make 4.
  assert.equal(texts('main').length, 4);

  const videoOutputs = [
    { id: 'one', name: '' },
    { id: '', name: 'Side' },
  ] as VideoOutputProfile[];
  assert.deepEqual(getVideoOutputChoices(videoOutputs), [
    { value: 'one', text: 'Video Output 1' },
    { value: 'Side', text: 'Side' },
  ]);
  assert.equal(getVideoOutputChoices([])[0]?.text, 'No Video Profile');
  // What the cue names has gone, and each output can be chosen in its place.
  assert.deepEqual(
    ['side', 'auto', 'gone'].map((route) => getVideoOutputChoices(videoOutputs, route).length),
    [2, 2, 3],
  );
});

test('an input offers its pairs and its channels', () => {
  const values = (count: number) => buildAudioChannelOptions(count).map(({ value }) => value);
  assert.deepEqual(values(0), ['stereo-1-2', 'input-1', 'input-2']);
  assert.deepEqual(values(3), ['stereo-1-2', 'input-1', 'input-2', 'input-3']);
  // Eight channels give 4 pairs and 8 single inputs, 12 in all.
  assert.equal(values(8).length, 12);
});
