/*
 * Runs `createPageBridge` against a wire and a desktop that live in memory. Calls go through the
 * bridge into `sent`, where the completed arguments can be compared; events go the other way, from
 * `push` through the wire's listeners to the subscribers. Each test makes its own bridge, because
 * subscriptions stay in it from one call to the next.
 */
import assert from 'node:assert/strict';
import test from 'node:test';
import { createPageBridge, type PageBridge } from './page-bridge';

type Listener = (payload: unknown) => void;
/** Pages may give anything, whatever the types say. */
type Untyped = Record<keyof PageBridge, (...given: unknown[]) => unknown>;

function createTestBridge() {
  const sent: unknown[][] = [];
  const listeners = new Map<string, Set<Listener>>();
  const bridge = createPageBridge(
    {
      // Records before it returns, so a caller needn't await the operation to see what was sent.
      async request(channel, args) {
        sent.push([channel, ...args]);
      },
      on(channel, listener) {
        // The bridge hands over a new closure for each subscription, so a callback that is
        // subscribed twice would be two entries here and hear an event twice.
        const known = listeners.get(channel) ?? new Set();
        listeners.set(channel, known.add(listener));
        return () => known.delete(listener);
      },
    },
    {
      // The throw stands for a desktop that can't tell the path.
      pathOf: (file) => (file.name === 'unknown' ? assert.fail() : `/media/${file.name}`),
      holdKeys: () => () => {},
    },
  );
  return {
    bridge: bridge as unknown as Untyped,
    sent,
    push(event: string, payload?: unknown) {
      // The copy settles who hears this event, even when a listener subscribes others meanwhile.
      for (const listener of [...(listeners.get(event) ?? [])]) listener(payload);
    },
  };
}

test('what a page leaves out is completed before it is sent', () => {
  const pcm = new Float32Array(2);
  // The expected lists count positions too: `[undefined]` is one argument, `[]` none. For
  // `prepareNativeAudio` a given 0 counts as left out, so 0 and 0 become 48000 and 2.
  const cases: [operation: keyof PageBridge, given: unknown[], sent: unknown[]][] = [
    ['showSaveDialog', [], [undefined]],
    ['openSettings', [], ['']],
    ['startWindowAction', ['new'], ['new', {}]],
    ['broadcastLocale', [], ['en']],
    ['setAdvancedLogging', ['true'], [false]],
    ['setAdvancedLogging', [true], [true]],
    ['prepareNativeAudio', ['a.wav', 0, 0], ['a.wav', 48000, 2]],
    ['prepareNativeAudioRange', ['a.wav'], ['a.wav', 48000, 2, 0, 30]],
    [
      'prepareNativeAudioSequentialRange',
      ['a.wav', 44100, 1, 7, 5, 10],
      ['a.wav', 44100, 1, '7', 5, 10],
    ],
    ['sendOsc', ['p', '/go', 'no list'], ['p', '/go', []]],
    ['midiSendMessage', [undefined, new Uint8Array([144, 60, 1])], ['', [144, 60, 1]]],
    ['enqueueAsioCueAudio', [pcm, 'many'], [pcm, 2, '', false, true]],
    ['appendAsioCueAudio', [pcm, 1, 5], [pcm, 1, '5', false]],
    ['releaseAsioVoiceGroup', [[1, 'b']], [['1', 'b']]],
    ['stopAsioStream', ['anything'], []],
    ['getAsioWatchdogSnapshot', [], ['manual']],
    ['nativePlaybackLoadPcmTestBuffer', [pcm, 48000, 2, 1], [pcm, 48000, 2, 1, 0, 0]],
    [
      'nativePlaybackLoadStartupPcmBuffer',
      [pcm, 48000, 2, 1],
      [pcm, 48000, 2, 1, 1, 0, false, undefined, false],
    ],
    [
      'nativePlaybackAppendPcmBuffer',
      [pcm, 48000, 2, 1, 0],
      [pcm, 48000, 2, 1, 0, true, 0, undefined],
    ],
    ['nativePlaybackReleaseVoiceGroup', [[3, '0', null, '7']], [[3, 7]]],
    ['nativePlaybackSetVoiceStereoGain', [4, Number.NaN], [4, 1, 1]],
    ['nativePlaybackSetVoiceOutputMatrix', [4, new Float32Array([1, 0])], [4, [1, 0], [], 20]],
    ['setNativeWasapiAuthorityReady', [1], [true, {}]],
    ['markNativeWasapiAuthorityFailure', [], ['Native WASAPI failure', {}]],
  ];
  for (const [operation, given, expected] of cases) {
    const { bridge, sent } = createTestBridge();
    bridge[operation](...given);
    // The first entry is the channel, which isn't compared here.
    assert.deepEqual(sent[0]?.slice(1), expected, operation);
  }
});

test('of the subscribers to a command only the newest hears it', () => {
  const { bridge, push } = createTestBridge();
  const heard: string[] = [];
  const endFirst = bridge.onMenuAction((tab: unknown) => heard.push(`first ${tab}`)) as () => void;
  const endSecond = bridge.onMenuAction((tab: unknown) => heard.push(`${tab}`)) as () => void;
  // The second subscription has already removed the first, so this late end must leave the second
  // one alone.
  endFirst();
  push('menu-action', 'audio');
  endSecond();
  push('menu-action', 'video');
  assert.deepEqual(heard, ['audio']);
});

test('a MIDI listener hears each message once, until either of its subscriptions ends', () => {
  const { bridge, push } = createTestBridge();
  let heard = 0;
  const listener = () => heard++;
  const ends = [
    () => (bridge.onMidiMessage(listener) as () => void)(),
    () => bridge.removeMidiMessageListener(listener),
  ];
  for (const end of ends) {
    heard = 0;
    bridge.onMidiMessage(listener);
    bridge.onMidiMessage(listener);
    // What is no function gets an end that does nothing, and the push below must not trip over it.
    bridge.onMidiMessage('no function');
    push('midi:message');
    end();
    push('midi:message');
    assert.equal(heard, 1);
  }
});

test('a failing subscriber keeps no other from the progress of an analysis', () => {
  const { bridge, push } = createTestBridge();
  const heard: unknown[] = [];
  // `push` catches nothing, so without the bridge's own catch this failure would end the loop
  // before the second listener.
  bridge.onNativeWaveformProgress(() => assert.fail());
  bridge.onNativeWaveformProgress((progress: unknown) => heard.push(progress));
  push('morvane-media:native-waveform-progress');
  // The event was pushed without a payload, and the subscription turns that into an empty record.
  assert.deepEqual(heard, [{}]);
});

test('the path of a file that nobody knows is empty', () => {
  const { bridge } = createTestBridge();
  const paths = [{ name: 'a.wav' }, { name: 'unknown' }, null, undefined].map((file) =>
    bridge.getDroppedFilePath(file),
  );
  // `unknown` makes `pathOf` throw, while null and undefined never reach it; all three end as an
  // empty string.
  assert.deepEqual(paths, ['/media/a.wav', '', '', '']);
});
