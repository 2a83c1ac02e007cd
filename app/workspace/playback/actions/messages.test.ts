import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  type RunningShow,
  runShow,
  type ShowCue,
  type Step,
} from '../../../../test/support/run-show';

const midi = { number: '1', type: 'MIDI', midiProfileId: 'desk', midiVelocity: 0 };
const osc = { number: '1', type: 'OSC', oscProfileId: 'lan', oscMessage: ' /go ' };

/** Devices that take a second to answer. `sent` is what reached them, with the second. */
function connect({ services: { bridge, clock, settings } }: RunningShow, sent: string[]): void {
  const begin = clock.now();
  const note = (what: string) => sent.push(`${(clock.now() - begin) / 1000} ${what}`);
  const desk = { id: 'desk', enabled: true, send: true, outputId: 'out', outputName: 'Desk' };
  const lan = { id: 'lan', enabled: true, osc: { send: true } };
  settings.set('control.midi.profiles', [desk] as never, 'test');
  settings.set('network.profiles', [lan] as never, 'test');
  bridge.midiListOutputs = () =>
    new Promise((answer) => clock.after(1000, () => answer([{ id: 'out', name: 'Desk' }])));
  bridge.midiSendMessage = async (id, bytes) => {
    note(`${id} ${bytes}`);
    return { ok: true };
  };
  bridge.sendOsc = async (id, address) => {
    note(`${id} ${address}`);
    return { ok: false, error: 'No route' };
  };
}

test('OSC and MIDI cues send once, unless they were stopped before, and the show goes on', async () => {
  const pause: Step[] = [
    [0.5, 'pause'],
    [5, 'resume'],
  ];
  const cases: [
    cue: ShowCue,
    steps: Step[],
    sent: string[],
    log: string,
    next: string | undefined,
  ][] = [
    [midi, [], ['1 out 144,60,1'], 'MIDI Cue sent Note On · Ch 1 · C4 / 60 · Velocity 1', '1.000'],
    [
      midi,
      pause,
      ['5 out 144,60,1'],
      'MIDI Cue sent Note On · Ch 1 · C4 / 60 · Velocity 1',
      '5.000',
    ],
    [midi, [[0.5, 'stop', '1']], [], 'Stopped cue 1', undefined],
    [
      { ...midi, midiProfileId: 'gone' },
      [],
      [],
      'MIDI Cue skipped: MIDI Profile Not Found',
      '1.000',
    ],
    [osc, [], ['0 lan /go'], 'OSC Cue failed: No route', '0.000'],
    [
      { ...osc, oscMessage: 'go' },
      [],
      [],
      'OSC Cue skipped: OSC Message Must Start With /',
      '0.000',
    ],
  ];
  for (const [cue, steps, expected, says, next] of cases) {
    const sent: string[] = [];
    const { journal, log } = await runShow({
      cues: [
        { ...cue, autoFollow: true, postWait: '00:09' },
        { number: '2', type: 'Hold' },
      ],
      steps: [[0, (show) => connect(show, sent)], [0, 'go', '1'], ...steps],
    });
    assert.deepEqual(sent, expected, says);
    assert.ok(log.includes(says), says);
    assert.equal(journal.find((line) => line.endsWith('started 2'))?.split(' ')[0], next, says);
  }
});
