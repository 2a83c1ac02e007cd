import type { DeepReadonly } from '../../../morvane-core/deep-readonly';
import type { SettingsDocument } from '../../../morvane-core/settings/document';
import type { Overlay } from '../../../page/overlays';
import { countText } from '../../count-text';
import type { Question, Wording } from '../../question';

/** What decides whether a question is asked. */
export interface Situation {
  confirmations: DeepReadonly<SettingsDocument['confirmations']>;
  /** Whether the file holds the show as it is. */
  saved: boolean;
  runningCount: number;
}

/** The question in words; null when nobody needs to be asked, and the command may run. */
export function wordQuestion(question: Question, situation: Situation): Overlay<boolean> | null {
  const { confirmations, saved, runningCount } = situation;
  switch (question.action) {
    case 'stopAll':
      if (!confirmations.stopAllRunningCues) return null;
      return yesOrNo('danger', {
        title: 'Stop All Running Cues',
        message: 'This will immediately stop all running cues and playback.',
        detail: `Running cues: ${question.runningCount}`,
        confirmText: 'Stop All',
      });

    case 'deleteCue': {
      if (!confirmations.deleteCue) return null;
      const { isGroup, name } = question;
      const kind = isGroup ? 'Group' : 'Cue';
      return yesOrNo('danger', {
        title: `Delete ${kind}`,
        message: isGroup
          ? 'This will delete the selected group and its child cues.'
          : 'This will delete the selected cue.',
        detail: name && `${kind}: ${name}`,
        confirmText: `Delete ${kind}`,
      });
    }

    case 'deleteCuelist': {
      const { name, cueCount } = question;
      return yesOrNo('danger', {
        title: `Delete "${name || 'Cuelist'}"`,
        message: countText(cueCount, 'cue'),
        detail: 'This action cannot be undone.',
        confirmText: 'Delete Cuelist',
      });
    }

    case 'closeUnsavedProject':
      return confirmations.closeUnsavedProject ? yesOrNo('warning', question) : null;

    case 'exit': {
      const exit = { title: 'Exit Tavolen', confirmText: 'Exit' };
      if (!saved && confirmations.closeUnsavedProject) {
        return yesOrNo('warning', {
          ...exit,
          message: 'You have unsaved changes. Exit Tavolen?',
          detail: 'Unsaved changes may be lost.',
        });
      }
      if (runningCount === 0 || !confirmations.stopAllRunningCues) return null;
      return yesOrNo('warning', {
        ...exit,
        message: 'Stop running cues and exit Tavolen?',
        detail: `Running cues: ${runningCount}`,
      });
    }

    case 'openRecovery':
      return {
        variant: 'warning',
        title: 'Recovered Project Found',
        message: 'Tavolen found recovery data from an unexpected shutdown.',
        detail: question.projectName || 'Untitled',
        buttons: [
          { text: 'Discard', answer: false },
          { text: 'Open Recovery', answer: true },
        ],
      };
  }
}

function yesOrNo(variant: 'danger' | 'warning', wording: Wording): Overlay<boolean> {
  const { title, message, detail, confirmText } = wording;
  return {
    variant,
    title,
    message,
    detail,
    buttons: [
      { text: 'Cancel', answer: false },
      { text: confirmText, answer: true },
    ],
    dismissed: false,
  };
}
