import assert from 'node:assert/strict';
import { readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { after, before, test } from 'node:test';
import { isDeepStrictEqual } from 'node:util';
import type { Page } from 'playwright-core';
import { defaultVideoOutput, defaultVideoZone } from '../../app/morvane-core/settings/defaults';
import type { RunningTavolen } from '../support/app';
import { captureSound } from '../support/capture';
import { makeMedia } from '../support/media';
import { middleOf, pictureOf } from '../support/pictures';
import { allGroup, selectCue, startWithShow, withoutStopQuestion } from '../support/steps';
import { temporaryFolder } from '../support/temporary-folder';
import { until } from '../support/until';

const RED = '#ff0000';
const GREEN = '#00ff00';
const displays = [
  { x: 0, y: 0, width: 1280, height: 800 },
  { x: 1280, y: 0, width: 320, height: 180 },
];
const capture = captureSound(2);
let app: RunningTavolen;
let page: Page;

before(async () => {
  const video = (seconds: number, more = {}) =>
    makeMedia({ type: 'mp4', seconds, picture: RED, size: { width: 320, height: 180 }, ...more });
  const film = await video(600, { sound: [440, 440] });
  const shortSound = await video(10, { sound: [440], encoding: ['-af', 'atrim=end=1'] });
  const damagedSound = await video(10, { sound: ['noise'], encoding: ['-bsf:a', 'noise=1000'] });
  // On a busy machine it takes some seconds until anybody looks.
  const fading = await video(8, {
    type: 'webm',
    encoding: ['-vf', 'format=yuva420p,fade=out:st=6:d=1:alpha=1', '-pix_fmt', 'yuva420p'],
  });
  const green = await video(300, { picture: GREEN });
  const whole = await video(8, { picture: GREEN, encoding: ['-movflags', '+faststart'] });
  const halfOf = (file: string) => {
    const half = path.join(temporaryFolder(), `half${path.extname(file)}`);
    const bytes = readFileSync(file);
    writeFileSync(half, bytes.subarray(0, bytes.length / 2));
    return half;
  };
  const proRes = await video(4, {
    type: 'mov',
    sound: [440],
    encoding: ['-c:v', 'prores_ks', '-pix_fmt', 'yuv422p10le'],
  });
  const cue = (name: string, file: string, more = {}) => ({
    id: name,
    number: name,
    name,
    type: 'Video',
    file,
    duration: '00:04',
    videoOutput: 'Side',
    ...more,
  });
  const selected = (id: string) => ({
    videoRouting: { playbackMode: 'selected-zones', selectedZoneIds: [id] },
  });
  const cues = [
    cue('Followed', await video(4, { picture: GREEN }), { autoFollow: true }),
    cue('Film', film, { duration: '10:00' }),
    cue('Here', film, { duration: '10:00', videoOutput: '' }),
    cue('Later', film, { duration: '10:00' }),
    cue('Short here', shortSound, { videoOutput: '' }),
    cue('Short sound', shortSound, { postWait: '00:01' }),
    cue('Damaged sound', damagedSound),
    // The default output bends it.
    cue('Fading', fading, { videoOutput: '', postWait: '10:00' }),
    cue('ProRes', proRes),
    cue('Missing', '/nowhere/lost.mp4'),
    cue('On no zone', await video(4, { picture: GREEN }), { videoOutput: 'Hidden' }),
    cue('Half copied', halfOf(whole)),
    cue('Seen by half', halfOf(await video(8, { type: 'webm', picture: GREEN })), {
      autoFollow: true,
    }),
    cue('Half a film', halfOf(await video(300, { type: 'webm', picture: GREEN })), {
      duration: '05:00',
    }),
    cue('Clip', green, { duration: '05:00', videoOutput: 'Side by another name' }),
    cue('Clip here', green, { duration: '05:00', videoOutput: '' }),
    cue('Not there yet', film, { videoOutput: 'Third' }),
    ...allGroup('Both', [
      cue('Left', film, selected('left')),
      cue('Warped', film, { ...selected('warped'), videoOutput: '' }),
    ]),
    ...allGroup('Sky', [cue('Turn', await video(4, { picture: GREEN }))]).map((row) => ({
      ...row,
      groupLoopEnabled: true,
      groupLoopMode: 'Infinite',
    })),
    ...allGroup('In rows', [
      cue('Stage', film, { ...selected('left'), videoOutput: 'Rows' }),
      cue('Small', green, { ...selected('middle'), videoOutput: 'Rows' }),
    ]),
    ...allGroup('Same place', [cue('Below', fading), cue('Above', fading)]),
  ];
  const zone = defaultVideoZone();
  const corners = [0, 1].flatMap((y) => [0, 1].map((x) => ({ x, y })));
  const side = {
    ...defaultVideoOutput(),
    id: 'side',
    name: 'Side',
    display: 'Display 2',
    isDefault: false,
    zones: [{ ...zone, id: 'left' }],
  };
  const outputProfiles = [
    {
      ...defaultVideoOutput(),
      displayId: 'of another machine',
      zones: [{ ...zone, id: 'warped', geometryMode: 'vertex', meshPoints: corners }],
    },
    side,
    {
      ...side,
      id: 'same',
      name: 'Side by another name',
      display: 'Display 2 — 320 × 180 @ 60 Hz',
    },
    { ...side, id: 'third', name: 'Third', display: 'Display 3' },
    { ...side, id: 'hidden', name: 'Hidden', zones: [{ ...zone, visible: false }] },
    {
      ...side,
      id: 'rows',
      name: 'Rows',
      zones: [...side.zones, { ...zone, id: 'middle', x: 640, y: 360, width: 640, height: 360 }],
    },
  ];
  const show = {
    cues,
    cuelists: [{ id: 'cl_1', name: 'Main', cues }],
    projectSettings: { video: { outputProfiles } },
  };
  const userData = withoutStopQuestion();
  [app, page] = await startWithShow(show, { args: capture.args, userData, displays });
});
after(() => app.close());

const seen = (output: Page, what: 'red' | 'green' | 'black') =>
  until(`a ${what} output`, async () => {
    const [red = 0, green = 0] = await middleOf(output);
    return red > 200 === (what === 'red') && green > 200 === (what === 'green');
  });

async function go(name: string): Promise<void> {
  await selectCue(page, name);
  await page.keyboard.press('Space');
}

const stop = (name: string) =>
  page.locator('.running-cue-card', { hasText: name }).locator('button').first().click();

/** Presses on the bar of the running cue, at this share of its length. */
async function jump(name: string, share: number): Promise<void> {
  const card = page.locator('.running-cue-card', { hasText: name });
  const { width = 0 } = (await card.locator('.running-cue-track').boundingBox()) ?? {};
  await card.locator('.running-cue-track').click({ position: { x: width * share, y: 2 } });
}

let stops = 0;

async function untilStopped(): Promise<void> {
  await page.getByText('Stopped all cues').nth(stops).waitFor({ state: 'attached' });
  stops += 1;
}

async function stopAll(pressed: Page = page): Promise<void> {
  // The output's page may close before Playwright knows that the key is up.
  await pressed.keyboard.press('Escape').catch(() => {});
  await untilStopped();
  await until('the end of all outputs', () =>
    page
      .context()
      .pages()
      .every((one) => !one.url().includes('video-output')),
  );
}

const errorOf = (name: string) =>
  page
    .locator('.failed-cue-row', { hasText: name })
    .locator('.cue-transport-icon')
    .getAttribute('title');

test('a picture covers its display, and keys that reach it act in the workspace', async () => {
  await go('Here');
  const output = await app.page('output', 'Display 1');
  await seen(output, 'red');
  await stopAll(output);
});

test('a film that GO starts beside the fades of Stop All stays on its output', async () => {
  await go('Film');
  const output = await app.page('output', 'Display 2');
  await seen(output, 'red');
  await selectCue(page, 'Film');
  await page.evaluate(() => {
    for (const key of ['Escape', ' ']) {
      document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
    }
  });
  await untilStopped();
  await seen(output, 'red');
  assert.equal(await page.locator('.running-cue-card').count(), 1);
  await stopAll();
});

test('a picture that is longer than its sound plays to its end, and goes after its Delay Out', async () => {
  const begun = performance.now();
  await go('Short sound');
  const output = await app.page('output', 'Display 2');
  await seen(output, 'red');
  await seen(output, 'black');
  const ms = performance.now() - begun;
  assert.ok(ms > 10_000, `it had gone after ${ms} ms`);
  await stopAll();
});

test('a film whose sound is damaged is seen to its end', async () => {
  await go('Damaged sound');
  await seen(await app.page('output', 'Display 2'), 'red');
  await page.getByText('Cue Damaged sound finished').waitFor({ state: 'attached' });
  await stopAll();
});

test('a film ends in time though another one takes its place before it is seen', async () => {
  await go('Same place');
  await page.getByText('Group Same place finished').waitFor({ state: 'attached' });
  await stopAll();
});

test('films of a group lie as its rows do, also when a later one is ready first', async () => {
  // By the second GO the show knows that the small one is silent, so that it needs no sound.
  for (const _ of ['first', 'second']) {
    await go('In rows');
    const output = await app.page('output', 'Display 2');
    await until('the small film above the other', async () => {
      const [red = 0] = (await pictureOf(output)).data;
      return red > 200 && ((await middleOf(output))[1] ?? 0) > 200;
    });
    await stopAll();
  }
});

test('nothing of its earlier frames shows through a film that becomes transparent', async () => {
  await go('Fading');
  const output = await app.page('output', 'Display 1');
  await seen(output, 'red');
  await seen(output, 'black');
  await stopAll();
});

test('a film stays until the next one is seen, and GO brings it back', async () => {
  await go('Film');
  const output = await app.page('output', 'Display 2');
  await seen(output, 'red');
  for (const name of ['ProRes', 'Missing', 'Half copied']) {
    await go(name);
    await errorOf(name);
    await seen(output, 'red');
  }
  await go('On no zone');
  await page.getByText('Cue On no zone finished').waitFor({ state: 'attached' });
  await seen(output, 'red');
  await go('Seen by half');
  await seen(output, 'green');
  assert.match(
    (await errorOf('Seen by half')) ?? '',
    /half\.webm: It breaks off at 00:0\d of 00:08/,
  );
  await seen(output, 'red');
  await go('Half a film');
  await seen(output, 'green');
  await jump('Half a film', 0.8);
  assert.match(
    (await errorOf('Half a film')) ?? '',
    /half\.webm: It breaks off at 0[34]:\d\d of 05:00/,
  );
  await seen(output, 'red');
  for (const clip of ['runs', 'is paused with it', 'is over']) {
    await go('Clip');
    await seen(output, 'green');
    if (clip === 'is paused with it') await page.locator('#previewPauseBtn').click();
    if (clip === 'is over') {
      await stop('Clip');
      await seen(output, 'black');
    }
    await go('Film');
    await seen(output, 'red');
  }
  const outputs = page.context().pages();
  assert.equal(outputs.filter((one) => one.url().includes('video-output')).length, 1);

  const gaps = await output.evaluateHandle(() => {
    const found: string[] = [];
    const all = { childList: true, subtree: true, attributes: true };
    new MutationObserver(() => {
      if (!document.querySelector('#pictures > :not(.waits)')) found.push('black');
    }).observe(document.body, all);
    return found;
  });
  await go('Followed');
  await seen(output, 'green');
  await seen(output, 'red');
  assert.deepEqual(await gaps.jsonValue(), []);
  await stopAll();
});

test('a looping group turns unseen behind a film, until GO brings it back', async () => {
  const turns = page.getByText('Starting cue Turn Turn');
  const turn = async () => turns.nth(await turns.count()).waitFor({ state: 'attached' });
  await go('Sky');
  const output = await app.page('output', 'Display 2');
  await seen(output, 'green');
  // The group runs, so this GO is refused.
  await go('Sky');
  await go('Film');
  await seen(output, 'red');
  // By the second one, the first has been there as long as it lasts.
  await turn();
  await turn();
  assert.ok(((await middleOf(output))[0] ?? 0) > 200, 'it has covered the film');
  await go('Sky');
  await seen(output, 'green');
  await turn();
  await go('Film');
  await seen(output, 'red');
  await stop('Sky');
  await seen(output, 'red');
  await stopAll();
});

test('what an output can’t show fails with its name', async () => {
  for (const [name, error] of [
    ['ProRes', /mov.*No picture can be shown/],
    ['Missing', /lost\.mp4.*missing/],
  ] as const) {
    await go(name);
    assert.match((await errorOf(name)) ?? '', error);
  }
  const output = await app.page('output', 'Display 2');
  await output.evaluate(() => {
    HTMLCanvasElement.prototype.getContext = () => null;
  });
  await go('Short sound');
  assert.match((await errorOf('Short sound')) ?? '', /no picture to draw on/);
  await stopAll();
});

test('where the operator works, an output goes when its film is over; elsewhere it stays black', async () => {
  await go('Short here');
  const here = await app.page('output', 'Display 1');
  await seen(here, 'red');
  await go('Short sound');
  const side = await app.page('output', 'Display 2');
  await seen(side, 'red');
  await until('the workspace', async () => (await windowOf(here)).windowState === 'minimized');
  await seen(side, 'black');
  // By now it would have gone, too.
  await go('Short here');
  await seen(here, 'red');
  const isFull = async () => (await windowOf(here)).windowState === 'fullscreen';
  await until('the film in front', isFull);
  assert.equal((await windowOf(side)).windowState, 'fullscreen');
  // A film that another one has replaced isn't seen any more, though its cue runs.
  await go('Here');
  await go('Clip here');
  await seen(here, 'green');
  await stop('Clip here');
  await until('the workspace', async () => !(await isFull()));
  await stopAll();
});

test('an output that crashes ends its cue, and the next GO opens another', async () => {
  await go('Film');
  const output = await app.page('output', 'Display 2');
  await seen(output, 'red');
  const crashing = await output.context().newCDPSession(output);
  crashing.send('Page.crash').catch(() => {});
  assert.match((await errorOf('Film')) ?? '', /crashed/);
  await go('Film');
  const next = await until('another output', () =>
    page
      .context()
      .pages()
      .find((one) => one !== output && one.url().includes('video-output')),
  );
  await seen(next, 'red');
  await stopAll();
});

async function windowOf(output: Page) {
  const session = await output.context().newCDPSession(output);
  return (await session.send('Browser.getWindowForTarget')).bounds;
}

test('films stay whole on their displays, whatever those do', async () => {
  const browser = await page.context().browser()?.newBrowserCDPSession();
  // The types of Playwright don't know these commands yet.
  const send = (command: string, params = {}) =>
    browser?.send(`Emulation.${command}` as never, params as never) as Promise<unknown>;
  const listed = (await send('getScreenInfos')) as { screenInfos: { id: string; left: number }[] };
  const [first, second] = listed.screenInfos.sort((a, b) => a.left - b.left).map(({ id }) => id);
  const placeOf = (left: number, top: number, width: number, height: number) => ({
    ...{ left, top, width, height },
  });

  await go('Here');
  await go('Film');
  const side = await app.page('output', 'Display 2');
  const outputs = [await app.page('output', 'Display 1'), side];
  const areWhole = async (what: string, ...places: ReturnType<typeof placeOf>[]) => {
    for (const [at, place] of places.entries()) {
      const output = outputs[at] as Page;
      await until(`film ${at + 1} ${what}`, async () =>
        isDeepStrictEqual(await windowOf(output), { ...place, windowState: 'fullscreen' }),
      );
      await until(`the whole of film ${at + 1} ${what}`, async () => {
        const { width, height, data } = await pictureOf(output);
        const [red = 0, green = 0] = data.slice(-3);
        return width === place.width && height === place.height && red > 200 && green < 30;
      });
    }
  };

  const desk = placeOf(0, 0, 1280, 800);
  await areWhole('at first', desk, placeOf(1280, 0, 320, 180));
  await send('removeScreen', { screenId: second });
  await until('an unseen film 2', async () => {
    return (await windowOf(side)).windowState === 'minimized';
  });
  const warning = page.locator('.cue-row', { hasText: 'Later' }).locator('.cue-health-icon');
  await go('Later');
  assert.match((await warning.getAttribute('title')) ?? '', /^Display 2 is not connected/);
  const below = placeOf(0, 800, 320, 180);
  const added = (await send('addScreen', below)) as { screenInfo: { id: string } };
  await areWhole('where its display came back', desk, below);
  await warning.waitFor({ state: 'detached' });
  await go('Not there yet');
  const missing = page.locator('.cue-row', { hasText: 'Not there yet' });
  const sign = missing.locator('.cue-health-icon');
  assert.match((await sign.getAttribute('title')) ?? '', /^Display 3 is not connected/);
  const third = placeOf(0, 2000, 320, 180);
  await send('addScreen', third);
  outputs.push(await app.page('output', 'Display 3'));
  await areWhole('on the display that has come', desk, below, third);
  const larger = placeOf(0, 800, 640, 360);
  await send('updateScreen', { screenId: added.screenInfo.id, ...larger });
  await areWhole('in another resolution', desk, larger);
  const smaller = placeOf(0, 0, 1024, 768);
  await send('updateScreen', { screenId: first, ...smaller });
  const moved = placeOf(1024, 0, 640, 360);
  await send('updateScreen', { screenId: added.screenInfo.id, ...moved });
  await areWhole('moved by the first display', smaller, moved);
  await stopAll();
});

test('pictures of a group appear on their displays, also on a warped zone', async () => {
  await go('Both');
  for (const display of ['Display 1', 'Display 2']) {
    await seen(await app.page('output', display), 'red');
  }
  await stopAll();
});

test('test patterns stand on their displays until the settings window closes', async () => {
  await page.evaluate(() => PageBridge.openSettings());
  const settings = await app.page('settings');
  const pattern = (id: string, display: string) => ({
    id,
    display,
    width: 1920,
    height: 1080,
    zones: [defaultVideoZone()],
    masks: [],
    layers: [],
    editorOverlay: null,
  });
  const patterns = ['Display 1', 'Display 2', 'Display 4'].map((at) => pattern(`on ${at}`, at));
  const reply = await settings.evaluate((all) => PageBridge.showVideoTestPattern(all), patterns);
  assert.deepEqual(reply.ok && reply.results.map(({ ok }) => ok), [true, true, false]);

  const output = await app.page('output', 'on Display 2');
  await output.locator('canvas').waitFor({ state: 'attached' });
  await settings.evaluate(
    (all) => PageBridge.updateVideoTestPattern(all),
    patterns.map((one) => ({ ...one, zones: [] })),
  );
  await output.locator('canvas').waitFor({ state: 'detached' });

  await settings.close({ runBeforeUnload: true });
  await until('the end of the patterns', () => output.isClosed());
});
