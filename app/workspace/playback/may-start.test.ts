import assert from 'node:assert/strict';
import { test } from 'node:test';
import { judgeStart, type StartVerdict, type StartWish } from './may-start';

const free: StartWish = { isShuttingDown: false, starter: null, cue: 'playable', own: null };
const running = {
  phase: 'playing',
  isPaused: false,
  isPreparing: false,
  isReplaced: false,
} as const;

test('who may start what', () => {
  const cases: [what: string, wish: Partial<StartWish>, verdict: StartVerdict][] = [
    ['GO, also while Stop All asks, fades and closes the outputs', {}, 'starts'],
    ['another engine, another show, or none', { isShuttingDown: true }, 'stopping'],
    ['a child of a group that plays', { starter: 'playing' }, 'starts'],
    ['a child, or what waits for timecode, of what fades', { starter: 'stopping' }, 'stopping'],
    ['of what has ended', { starter: 'ended' }, 'stopping'],
    ['it plays', { own: running }, 'running'],
    [
      'it plays, but another film has taken its place',
      { own: { ...running, isReplaced: true } },
      'is shown again',
    ],
    ['it is being readied', { own: { ...running, isPreparing: true } }, 'preparing'],
    ['it is paused', { own: { ...running, isPaused: true } }, 'paused'],
    ['it is in its Delay Out', { own: { ...running, phase: 'delay-out' } }, 'running'],
    ['it fades out', { own: { ...running, phase: 'stopping' } }, 'starts anew'],
    [
      'it was paused, and fades out',
      { own: { ...running, phase: 'stopping', isPaused: true } },
      'starts anew',
    ],
    ['its voice is just ending', { own: { ...running, phase: 'ended' } }, 'starts anew'],
    [
      'it fades out, but so does its group',
      { starter: 'stopping', own: { ...running, phase: 'stopping' } },
      'stopping',
    ],
    ['a disabled cue', { cue: 'disabled' }, 'disabled'],
    ['an empty group', { cue: 'empty', own: running }, 'empty'],
  ];
  for (const [what, wish, verdict] of cases) {
    assert.equal(judgeStart({ ...free, ...wish }), verdict, what);
  }
});
