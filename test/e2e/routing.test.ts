import { test } from 'node:test';
import { makeMedia } from '../support/media';
import { startSoundDevice } from '../support/sound-device';
import { selectCue, startWithShow } from '../support/steps';
import { soundServer } from '../support/systems';
import { until } from '../support/until';

test('a cue is led to outputs and zones, and a lost output is told', soundServer, async (t) => {
  const device = await startSoundDevice();
  t.after(device.end);
  const unplug = device.addOutput('hall');
  const profile = {
    driverType: 'Windows',
    sampleRate: 48000,
    outputChannels: 2,
    status: 'Ready',
  };
  const outputProfiles = [
    { ...profile, id: 'main', name: 'Main', isDefault: true, systemDeviceId: 'default' },
    { ...profile, id: 'hall', name: 'Hall', systemDevice: 'hall', systemDeviceId: 'hall' },
  ];
  const video = [
    {
      id: 'wall',
      name: 'Wall',
      isDefault: true,
      zones: [
        { id: 'z1', name: 'Left' },
        { id: 'z2', name: 'Right' },
      ],
    },
  ];
  const projectSettings = { audio: { outputProfiles }, video: { outputProfiles: video } };
  const file = await makeMedia({ type: 'wav', seconds: 2, sound: [440] });
  const clip = await makeMedia({ type: 'mp4', seconds: 1, picture: '#ff0000' });
  const cues = [
    { number: '1', name: 'Song', type: 'Audio', file, audioOutput: 'sold' },
    { number: '2', name: 'Clip', type: 'Video', file: clip },
    {
      number: '3',
      name: 'Next',
      type: 'Video',
      file: clip,
      videoPlaybackMode: 'selected-zones',
      selectedVideoZoneIds: ['z1'],
    },
  ];
  const { environment } = device;
  const [app, page] = await startWithShow({ cues, projectSettings }, { environment });
  t.after(app.close);
  const output = page.locator('#propAudioOutput');
  const status = page.locator('#propRoutingOutputStatus');
  const counter = page.locator('#statusCueProblems');

  await selectCue(page, 'Song');
  await page.getByRole('tab', { name: 'Routing' }).click();
  await status.getByText('Not Configured').waitFor();
  await counter.getByText('1').waitFor();
  await output.selectOption('hall');
  await status.getByText('Connected').waitFor();
  await counter.waitFor({ state: 'hidden' });
  unplug();
  await status.getByText('Disconnected').waitFor();
  await page.getByRole('button', { name: 'Assigned audio output is offline' }).waitFor();
  await output.locator('option:checked', { hasText: 'Offline' }).waitFor({ state: 'attached' });

  await counter.click();
  await page.getByRole('button', { name: 'Setting', exact: true }).click();
  const settings = await app.page('settings');
  await settings.locator('#pageTree [aria-current="page"]', { hasText: 'Audio' }).waitFor();

  await selectCue(page, 'Clip');
  await page.getByLabel('Selected Zones').check();
  await page.getByLabel('Right').check();
  const record = () =>
    page.evaluate(() => localStorage.getItem('morvane.activeVideoRoutingPreview'));
  const zones = (ids: string) =>
    until(`the zones ${ids}`, async () =>
      (await record())?.includes(`"playbackMode":"selected-zones","selectedZoneIds":${ids}`),
    );
  await zones('["z2"]');

  // The next cue is selected, and the boxes still show the one before when they are pressed.
  await page.evaluate(() => {
    document.querySelectorAll<HTMLElement>('.cue-name-text')[2]?.click();
    const box = document.querySelector<HTMLElement>('#propSelectedZones input');
    box?.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
    box?.click();
  });
  await zones('[]');
});
