/*
 * Drives the settings service within a full set of services, over a bridge that has a few faked
 * methods, and checks the document, the log and the show's saved flag. Everything is built anew
 * before each test, and binding the bridge gives the tests `push`, which stands for a save in the
 * settings window. A pushed update goes through a queue, so the tests await `otherWorkDone` before
 * they look. `applyRuntimeSettings` has changed the document when it returns.
 */
import assert from 'node:assert/strict';
import { beforeEach, test } from 'node:test';
import { setImmediate as otherWorkDone } from 'node:timers/promises';
import { createHandClock } from '../../../test/support/clock';
import type { PageBridge } from '../../bridge/page-bridge';
import type { AnyRecord } from '../../bridge/request';
import type { LoadedSettings, SettingsUpdate } from '../../bridge/requests/settings';
import { defaultSettings } from '../../morvane-core/settings/defaults';
import type { AudioEngine } from '../../morvane-core/settings/profiles';
import { createServices } from '../create-services';
import type { Services } from '../services';

const MARKED_UNSAVED = 'Project marked unsaved due to Settings change';

let services: Services;
let log: string[];
let push: (update: Omit<SettingsUpdate, 'savedBy'>) => void;
let stored: LoadedSettings;
let saved: AnyRecord[];
let logged: unknown[];

beforeEach(() => {
  [log, saved, logged] = [[], [], []];
  stored = { ok: true, settings: { ...defaultSettings() }, path: '' };
  services = createServices({
    clock: createHandClock(),
    bridge: {
      // Reads `stored` when called, so a test can put another reply there before it loads.
      getRuntimeSettings: async () => stored,
      onSettingsUpdated(listener: typeof push) {
        // `push` is undefined until bindRuntimeSettingsBridge has run, as it does at the end of
        // beforeEach.
        push = listener;
      },
      async writeWatchdogLog({ type }: AnyRecord) {
        logged.push(type);
        return { ok: true };
      },
      setAudioAuthoritySelectedEngine: async () => ({ ok: true }),
      async saveSettings(settings: AnyRecord) {
        saved.push(settings);
        return { ok: true };
      },
    } as unknown as PageBridge,
  });
  services.control.logic.setDebug(false);
  // Can be replaced after the services are built, because the settings code looks up `log` on the
  // services whenever it applies or loads.
  services.log = (line) => log.push(line);
  services.settings.bindRuntimeSettingsBridge();
});

function withEngine(engine: AudioEngine) {
  const settings = defaultSettings();
  return { ...settings, audio: { ...settings.audio, engine } };
}

test('the master fader moves without disturbing what the other settings started', async () => {
  const { control, inspector, mixer, settings } = services;
  await settings.loadRuntimeSettings();
  // Put in place after loading, since applying the loaded document calls these functions itself.
  const disturb = () => assert.fail('The fader touched more than its value.');
  control.configureControlTimecodeRuntime = disturb;
  control.setupShortcutMidiRuntime = disturb;
  inspector.refreshNetworkStatusProfiles = async () => disturb();
  // Compared by identity further down: setting one value must leave the other branches the very
  // same objects, not equal copies.
  const { recovery } = settings.document;
  let heard = 0;
  control.logic.on('settings.runtime.applied', () => {
    heard += 1;
  });

  // Runs from -0.1 to -20 dB (-200 / 10), and every one of the 200 moves must send its own event.
  for (let move = 1; move <= 200; move += 1) mixer.master.setDb(-move / 10);
  assert.equal(settings.document.audio.masterDb, -20);
  assert.equal(settings.document.recovery, recovery);
  assert.equal(heard, 200);
});

test('saved settings apply in their order, and a new engine stops nothing', async () => {
  const { playback, transport, settings } = services;
  // The page starts on 'asio', so the first push below is a real change of engine and the second
  // one changes it back.
  stored = { ok: true, settings: withEngine('asio'), path: '' };
  await settings.loadRuntimeSettings();
  const engines: string[] = [];
  playback.shutdown = async () => assert.fail('All cues were stopped.');
  transport.hardResetAsioRuntime = async () => assert.fail('The driver was let go of.');
  // Subscribed after loading, which sends this event too. It is sent at the end of applying, when
  // the document is already the new one.
  services.control.logic.on('settings.runtime.applied', () => {
    engines.push(settings.document.audio.engine);
  });

  const newest = withEngine('asio');
  newest.recovery.intervalMinutes = 9;
  // Both are pushed without waiting in between. The queue must apply the first as well, not just
  // the newest, and the 9 minutes show that the newest came last.
  push({ settings: withEngine('wasapi-shared'), source: 'settings-save' });
  push({ settings: newest, source: 'settings-save' });
  await otherWorkDone();
  assert.deepEqual(engines, ['wasapi-shared', 'asio']);
  assert.equal(settings.document.recovery.intervalMinutes, 9);
});

test('a show is unsaved after other devices were set, not after its own were stored', async () => {
  const { settings, show } = services;
  await settings.loadRuntimeSettings();
  const own = defaultSettings();
  const [output] = own.audio.outputProfiles;
  assert.ok(output);
  // As a show may hold it: the store adds what is missing.
  own.audio.outputProfiles = [{ id: 'default-output', name: 'Stage' } as typeof output];
  // This source isn't one of the two that count as the operator's, so applying it can't mark the
  // show unsaved.
  settings.applyRuntimeSettings(own, 'project.new');
  show.edit({ undo: false }, (write) => write.file({ saved: true }));

  const { document } = settings;
  // Equal content in other objects. The profiles are compared as JSON text, so a clone counts as
  // no change, where a comparison by identity would mark the show unsaved.
  push({ settings: structuredClone({ ...document }), source: 'settings-save' });
  await otherWorkDone();
  assert.deepEqual(log, ['Settings applied to Tavolen runtime']);
  assert.equal(show.file.saved, true);

  const [stage] = document.audio.outputProfiles;
  // One field of one output differs, which is enough to change that text.
  const outputProfiles = [{ ...stage, sampleRate: 96000 }];
  push({
    settings: { ...document, audio: { ...document.audio, outputProfiles } },
    source: 'settings-save',
  });
  await otherWorkDone();
  assert.equal(log.at(-1), MARKED_UNSAVED);
  assert.equal(show.file.saved, false);
});

test('the diagnostic log begins when it is switched on, and the show goes on as it is', async () => {
  const { settings, watchdogLog } = services;
  settings.applyRuntimeSettings(withEngine('asio'), 'project.open');
  // Applying the document may have noted events of its own, so what counts begins here.
  const before = logged.length;
  const stored = defaultSettings();
  for (const enableLogging of [true, false]) {
    stored.advanced.logging.enableLogging = enableLogging;
    push({ settings: { ...stored }, source: 'advanced-set-logging' });
    await otherWorkDone();
    // The first round switches logging on and its event is written. The second switches it off, so
    // 'now false' must not arrive.
    watchdogLog(`now ${enableLogging}`);
  }
  assert.deepEqual(logged.slice(before), ['now true']);
  // The pushed documents carried the default engine and all other defaults, but from this source
  // just the `advanced` part is taken.
  assert.equal(settings.document.audio.engine, 'asio');
});

test('the defaults take the devices of a show that was never saved, and of no other', async () => {
  const { settings, show } = services;
  const defaults = defaultSettings();
  const own = defaultSettings();
  for (const output of own.video.outputProfiles) output.name = 'Gauze';
  // Changed as a counterpart to the outputs: it isn't among a show's devices, so restoring the
  // defaults resets it in both rounds.
  own.recovery.intervalMinutes = 9;
  for (const [path, output] of [
    ['/shows/Gala.tavl', 'Gauze'],
    [null, defaults.video.outputProfiles[0]?.name],
  ] as const) {
    // Puts the show's own settings back in force, as the round before has replaced them with
    // defaults.
    settings.applyRuntimeSettings(own, 'startup');
    show.edit({ undo: false }, (write) => write.file({ path, saved: true }));
    push({ settings: { ...defaults }, source: 'advanced-restore-defaults' });
    await otherWorkDone();
    const { video, recovery } = settings.document;
    assert.equal(video.outputProfiles[0]?.name, output);
    assert.equal(recovery.intervalMinutes, defaults.recovery.intervalMinutes);
    // With a path, 'Gauze' stays and the profiles compare equal, so the show stays saved. With
    // null, the default name replaces it, which marks the show unsaved.
    assert.equal(show.file.saved, path !== null);
  }
  // The settings file had lost them, too, and the network goes by what is saved here.
  assert.deepEqual(
    saved.map((devices) => JSON.stringify(devices).includes('Gauze')),
    [true, false],
  );
});

test('settings that cannot be read, or not be brought everywhere, stop nothing', async () => {
  const { control, media, settings } = services;
  const defaults = defaultSettings();
  // A failed reply that still carries settings: they are applied, but `stored` stays false.
  stored = { ok: false, error: 'it is a folder', settings: { ...defaults }, path: '' };
  // The caches are configured after the MIDI inputs, so `configured` shows that this error didn't
  // end the round.
  control.setupShortcutMidiRuntime = () => {
    throw new Error('no MIDI here');
  };
  let configured = false;
  media.configureCaches = () => {
    configured = true;
  };
  // Outside triggers are off until something is applied. The settings loaded below switch them on,
  // although reading failed.
  assert.equal(settings.document.control.externalTriggers.enabled, false);

  await settings.loadRuntimeSettings();
  assert.deepEqual(log, [
    'Settings could not be read: it is a folder',
    'The new settings did not reach the MIDI inputs: no MIDI here',
  ]);
  assert.ok(configured && settings.document.control.externalTriggers.enabled && !settings.stored);

  // What the settings window saves is in the file, so `stored` turns true even after the failed
  // load.
  push({ settings: { ...defaults }, source: 'settings-save' });
  await otherWorkDone();
  assert.ok(settings.stored);
});
