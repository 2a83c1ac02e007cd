import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type BrowserOptions, browserSwitches, windowSwitches } from './browser-switches';

test('the browser starts with what was asked for', () => {
  const screen = { x: 0, y: 0, width: 1920, height: 1080 };
  const workArea = { x: 50, y: 30, width: 1870, height: 1010 };
  const projector = { x: 1920, y: 0, width: 1280, height: 720 };
  const cases: [Partial<BrowserOptions>, wanted: string[], unwanted: string[]][] = [
    [
      { displays: 'real' },
      ['--force-app-mode', '--window-position=0,0', '--window-size=1,1'],
      ['--headless=new', '--remote-debugging-port=0', '--disable-gpu', '--no-sandbox'],
    ],
    [
      { displays: [{ ...screen, workArea }, projector], debuggingPort: true },
      [
        '--headless=new',
        '--screen-info={0,0 1920x1080 workAreaLeft=50 workAreaTop=30 workAreaRight=0 workAreaBottom=40}{1920,0 1280x720}',
        '--remote-debugging-port=0',
      ],
      ['--force-app-mode'],
    ],
    [{ gpuAcceleration: false }, ['--disable-gpu'], ['--disable-accelerated-video-decode']],
    [{ hardwareDecoding: false }, ['--disable-accelerated-video-decode'], ['--disable-gpu']],
  ];
  for (const [options, wanted, unwanted] of cases) {
    const switches = browserSwitches({ profile: '/profile', displays: 'real', ...options }, false);
    for (const one of wanted) assert.ok(switches.includes(one), one);
    for (const one of unwanted) assert.ok(!switches.includes(one), one);
  }
});

test('no start of the browser makes way for a new one, and only Linux sound needs a long buffer', () => {
  const options = { profile: '/profile', displays: 'real' } as const;
  for (const system of ['linux', 'win32', 'darwin'] as const) {
    const first = browserSwitches(options, false, system);
    const second = windowSwitches(options, false, 'about:blank');
    for (const one of ['--edge-skip-compat-layer-relaunch', '--do-not-de-elevate']) {
      assert.ok(first.includes(one) && second.includes(one), one);
    }
    assert.equal(first.includes('--audio-buffer-size=512'), system === 'linux', system);
  }
});

test('films choose their display by X11 wherever a Linux desktop offers it', () => {
  const displays = [{ x: 0, y: 0, width: 1920, height: 1080 }];
  const wayland = { WAYLAND_DISPLAY: 'wayland-0' };
  for (const [options, system, environment, isX11] of [
    [{ displays: 'real' }, 'linux', { DISPLAY: ':0', ...wayland }, true],
    [{ displays: 'real' }, 'linux', wayland, false],
    [{ displays }, 'linux', { DISPLAY: ':0' }, false],
    [{ displays: 'real' }, 'darwin', { DISPLAY: ':0' }, false],
  ] as const) {
    const switches = browserSwitches(
      { profile: '/profile', ...options },
      false,
      system,
      environment,
    );
    assert.equal(switches.includes('--ozone-platform=x11'), isX11);
  }
});
