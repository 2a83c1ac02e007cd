/*
 * Checks how a cue's text leads to an output, what is answered when that output has no display,
 * and how a resolution text becomes pixels. The tests share two outputs, of which the second is a
 * copy of the default one under other names. Changed outputs are spread into new objects, so the
 * shared ones stay as they are.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { defaultSettings } from '../settings/defaults';
import type { VideoOutputProfile } from '../settings/profiles';
import {
  normalizeVideoCueRouteValue,
  resolveVideoCueOutputRoute,
  videoLayoutPayloadForProfile,
} from './video-routes';

const [main] = defaultSettings().video.outputProfiles as [VideoOutputProfile];
const side = { ...main, id: 'side', name: 'Side', display: 'Display 2', isDefault: false };

test('a video cue finds its output by any name, else the default one', () => {
  const cases: [route: string, id: string][] = [
    [' SIDE ', 'side'],
    ['display 2', 'side'],
    ['gone', main.id],
    ['auto', main.id],
    ['', main.id],
  ];
  // `side` stands first in the list, so a fallback to `main` shows that `isDefault` counts before
  // the place.
  for (const [videoOutput, id] of cases) {
    assert.equal(normalizeVideoCueRouteValue([side, main], videoOutput), id, videoOutput);
  }
  // Without outputs an unknown name is kept as text, while "Auto" names none and becomes empty.
  assert.equal(normalizeVideoCueRouteValue([], 'gone'), 'gone');
  assert.equal(normalizeVideoCueRouteValue([], 'Auto'), '');
});

test('a video cue without a display says why', () => {
  assert.deepEqual(resolveVideoCueOutputRoute({ videoOutput: 'Side' }, [main, side]), {
    ok: true,
    output: side,
  });
  const dark = { ...main, display: '' };
  // The unknown name leads to the default output and stops there, although `side` has a display.
  const failed = resolveVideoCueOutputRoute({ videoOutput: 'gone' }, [dark, side]);
  assert.deepEqual(failed, {
    ok: false,
    error: 'Video profile "Main Output" has no assigned display.',
  });
  assert.equal(resolveVideoCueOutputRoute({}, []).ok, false);
});

test('an output is as large as its resolution says', () => {
  for (const [resolution, size] of [
    ['1280x720', [1280, 720]],
    ['3840 × 2160', [3840, 2160]],
    ['Automatic', [1920, 1080]],
  ] as const) {
    const { width, height } = videoLayoutPayloadForProfile({ ...main, resolution });
    assert.deepEqual([width, height], size);
  }
});
