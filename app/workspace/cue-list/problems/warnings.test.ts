/*
 * Runs `findCueWarnings` over a table of cues, each with the messages it should give in their
 * exact order. The surroundings are one fixed object, `around`, whose functions answer by a single
 * field of the cue. A case therefore brings about a fault by giving that field the matching value,
 * and any other value leaves it out. Cases for MIDI pads are built by `startedByPad`, and their
 * long message by `deafTo`.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { MidiPort } from '../../../bridge/requests/midi';
import type { StartRules } from '../../../morvane-core/control/start-rules';
import type { MidiProfile, NetworkProfile } from '../../../morvane-core/settings/profiles';
import type { Cue } from '../../show-model';
import { findCueWarnings } from './warnings';

/**
 * The MIDI profiles differ by what they lack: 'keys' has no output chosen, 'desk' names one that
 * isn't among `midiOutputs`, and 'rack' names one that is. Only 'pads' receives, so a pad trigger
 * set to 'rack' is expected to fail.
 */
const around = {
  networkProfiles: [{ id: 'net', enabled: true, osc: { send: true } } as NetworkProfile],
  midiProfiles: [
    { id: 'keys', enabled: true, send: true, outputName: 'None' } as MidiProfile,
    { id: 'desk', enabled: true, send: true, outputName: 'Desk' } as MidiProfile,
    { id: 'rack', enabled: true, send: true, outputName: 'Rack' } as MidiProfile,
    { id: 'pads', enabled: true, receive: true, inputId: '2', inputName: 'pads' } as MidiProfile,
  ],
  midiOutputs: [{ id: 'Rack', name: 'Rack' } as MidiPort],
  getStandInOutput: ({ videoOutput }: Cue) => (videoOutput === 'deleted' ? 'Main Output' : ''),
  getMissingDisplay: ({ videoOutput }: Cue) => (videoOutput === 'hall' ? 'Display 2' : ''),
  getOutputWithoutZone: ({ videoOutput }: Cue) => (videoOutput === 'side' ? 'Side' : ''),
  getTargetFault: ({ actionCueId }: Cue) => (actionCueId === '12' ? '12 (Not Found)' : ''),
  // The Fade case with this key has no target either, which shows that faults of the type come
  // before that of the key.
  getHotKeyFault: ({ startRules }: Cue) => (startRules?.hotCueKey === 'P' ? 'P is Pause' : ''),
  isEmptyGroup: ({ number }: Cue) => number === 'off',
  // Used for an Audio and a Video cue, as both types share the check for missing files.
  isFileMissing: ({ file }: Cue) => file === '/stick/a.wav',
  isUnreadable: ({ file }: Cue) => file === '/half.mp4',
  isMute: ({ file }: Cue) => file === '/protected.m4a',
  // The same file is expected to pass as Audio, since only Video cues are asked for a film fault.
  getFilmFault: ({ file }: Cue) => (file === '/phone.mov' ? 'HEVC can’t be shown' : ''),
  // Audio, Video and Timecode cues ask this; for Audio its message follows the one about the
  // source.
  getCueAudioRoutingHealth: ({ audioOutput }: Cue) => (audioOutput === 'gone' ? 'Gone' : ''),
};

/**
 * Its id isn't that of the profile 'pads', and its name differs in case, yet `startedByPad({})`
 * expects no warning. With the name 'Old' one is expected.
 */
const pad = { deviceId: '1', deviceName: 'Pads', type: 'note', channel: 1, number: 60 } as const;
/**
 * The rules passed in are spread last, so a case states only what differs from a pad that works. A
 * Hold cue adds no warning of its own type, which leaves the trigger's alone.
 */
const startedByPad = (startRules: StartRules): Partial<Cue> => ({
  type: 'Hold',
  startRules: {
    midiTriggerEnabled: true,
    midiProfileId: 'pads',
    midiAssignment: pad,
    ...startRules,
  },
});
/**
 * Channel 1 and number 60 of `pad` appear in this text, so it has to change along with them.
 */
const deafTo = (fault: string) =>
  `Ch 1 / Note 60 doesn’t start the cue: ${fault}. See its tab “Automation”.`;

test('each type of cue says what keeps it from playing', () => {
  // Some cases differ by little on purpose. A `fileObjectUrl` is enough for Audio, but a blob
  // address as the file of a Video counts as no source. The target ' None ' counts as unassigned
  // in spite of its spaces, and '/stage.JPG' is known as a picture in spite of its capitals. A pad
  // trigger that is switched off or has no assignment gives no warning, even with a deleted
  // profile.
  const cases: [cue: Partial<Cue>, messages: string[]][] = [
    [{ type: 'Audio', audioOutput: 'gone' }, ['No audio source assigned', 'Gone']],
    [{ type: 'Audio', fileObjectUrl: 'blob:1' }, []],
    [{ type: 'Audio', file: '/stick/a.wav' }, ['Missing file: /stick/a.wav']],
    [{ type: 'Video', file: '/stick/a.wav' }, ['Missing file: /stick/a.wav']],
    [{ type: 'Video', file: '/half.mp4' }, ['File can’t be read: /half.mp4']],
    [
      { type: 'Audio', file: '/protected.m4a' },
      ['No sound can be read from this file: /protected.m4a'],
    ],
    [{ type: 'Video', file: '/stage.JPG' }, ['Still pictures can’t be shown']],
    [{ type: 'Video', file: '/phone.mov' }, ['HEVC can’t be shown']],
    [{ type: 'Audio', file: '/phone.mov' }, []],
    [{ type: 'Video', file: 'blob:1' }, ['No video source assigned']],
    [{ type: 'Video', file: '/a.mp4' }, []],
    [
      { type: 'Video', file: '/a.mp4', videoOutput: 'hall' },
      ['Display 2 is not connected. The film is seen once it is back.'],
    ],
    [
      { type: 'Video', file: '/a.mp4', videoOutput: 'side' },
      ['No zone of Side shows the film. Choose its zones on the tab “Routing”.'],
    ],
    [
      { type: 'Video', file: '/a.mp4', videoOutput: 'deleted' },
      [
        'The film’s output isn’t in the show, so it goes to Main Output. Choose one on the tab “Routing”.',
      ],
    ],
    [{ type: 'OSC', oscProfileId: 'net', oscMessage: 'go' }, ['OSC Message Must Start With /']],
    [{ type: 'OSC', oscProfileId: 'net', oscMessage: '/go' }, []],
    [{ type: 'MIDI', midiProfileId: 'keys' }, ['Select MIDI Output']],
    [{ type: 'MIDI', midiProfileId: 'desk' }, ['MIDI Output Not Found']],
    [{ type: 'MIDI', midiProfileId: 'rack' }, []],
    [
      { type: 'Timecode', timecodeSource: 'mtc', timecodeMidiProfileId: 'desk' },
      ['MIDI Output Not Found'],
    ],
    [{ type: 'Timecode', timecodeSource: 'ltc' }, ['No Mixer Output Assigned']],
    [{ type: 'Timecode', audioOutput: 'gone' }, ['Gone']],
    [{ type: 'Fade', actionCueId: ' None ' }, ['No Action target assigned']],
    [{ type: 'Stop', actionCueId: '12' }, ['12 (Not Found)']],
    [{ type: 'Release', actionCueId: '1' }, []],
    [{ type: 'Hold' }, []],
    [startedByPad({}), []],
    [startedByPad({ midiTriggerEnabled: false, midiProfileId: 'deleted' }), []],
    [startedByPad({ midiAssignment: null, midiProfileId: 'deleted' }), []],
    [startedByPad({ midiProfileId: 'deleted' }), [deafTo('MIDI Profile Not Found')]],
    [startedByPad({ midiProfileId: 'rack' }), [deafTo('MIDI Receive Disabled')]],
    [startedByPad({ midiAssignment: { ...pad, deviceName: 'Old' } }), [deafTo('Captured On Old')]],
    [{ type: 'Fade', startRules: { hotCueKey: 'P' } }, ['No Action target assigned', 'P is Pause']],
    [{ type: 'Group', number: 'off' }, ['No enabled cue in this group']],
    [{ type: 'Group', number: 'on' }, []],
    [{ type: 'Laser' as Cue['type'] }, ['This version does nothing for cues of the type “Laser”']],
  ];
  for (const [cue, messages] of cases) {
    // Only messages are compared; a wrong `code` or `title` would pass unnoticed here.
    const found = findCueWarnings(cue as Cue, around).map(({ message }) => message);
    // The loop ends at the first case that fails, so the cue is given as the text that tells which
    // one it was.
    assert.deepEqual(found, messages, JSON.stringify(cue));
  }
});
