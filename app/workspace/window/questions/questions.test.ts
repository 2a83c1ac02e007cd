import assert from 'node:assert/strict';
import { test } from 'node:test';
import { defaultSettings } from '../../../morvane-core/settings/defaults';
import type { Question } from '../../question';
import { type Situation, wordQuestion } from './questions';

const { confirmations: always } = defaultSettings();
const never = {
  ...always,
  stopAllRunningCues: false,
  deleteCue: false,
  closeUnsavedProject: false,
};

test('questions are asked as the settings say', () => {
  const calm: Situation = { confirmations: always, isUnsaved: false, runningCount: 0 };
  const exit: Question = { action: 'leave', way: 'Exit' };
  const cases: [question: Question, situation: Partial<Situation>, asked: string | null][] = [
    [{ action: 'stopAll', runningCount: 3 }, {}, 'Running cues: 3'],
    [{ action: 'stopAll', runningCount: 3 }, { confirmations: never }, null],
    [{ action: 'deleteCue', isGroup: true, name: 'Intro' }, {}, 'Group: Intro'],
    [{ action: 'deleteCue', isGroup: false, name: '' }, { confirmations: never }, null],
    [
      { action: 'deleteCuelist', name: 'Act 2', cueCount: 1 },
      { confirmations: never },
      'This action cannot be undone.',
    ],
    [{ action: 'openRecovery', projectName: '' }, { confirmations: never }, 'Untitled'],
    [exit, {}, null],
    [{ action: 'leave', way: 'Open Project' }, { runningCount: 2 }, 'Running cues: 2'],
    [exit, { isUnsaved: true, runningCount: 2 }, 'Unsaved changes may be lost.'],
    [
      exit,
      {
        isUnsaved: true,
        runningCount: 2,
        confirmations: { ...always, closeUnsavedProject: false },
      },
      'Running cues: 2',
    ],
    [exit, { isUnsaved: true, runningCount: 2, confirmations: never }, null],
  ];
  for (const [question, situation, asked] of cases) {
    const overlay = wordQuestion(question, { ...calm, ...situation });
    assert.equal(overlay?.detail ?? null, asked, JSON.stringify([question, situation]));
  }
});
