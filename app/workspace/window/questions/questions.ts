import type { DeepReadonly } from '../../../morvane-core/deep-readonly';
import type { SettingsDocument } from '../../../morvane-core/settings/document';
import type { Overlay } from '../../../page/overlays';
import { countText } from '../../count-text';
import type { Question, Stakes, WayOut } from '../../question';

/** What decides whether a question is asked. */
export interface Situation extends Stakes {
  confirmations: DeepReadonly<SettingsDocument['confirmations']>;
}

/** How each way out of the open show is asked about. */
const LEAVING: Record<
  WayOut,
  { unsaved: string; running: string; title?: string; confirmText?: string }
> = {
  'New Project': {
    unsaved: 'Create a new empty project and close the current unsaved project?',
    running: 'Create a new empty project and close the current project?',
  },
  'Open Project': {
    unsaved: 'Open another project and close the current unsaved project?',
    running: 'Open another project and close the current project?',
  },
  'Import Tavolen Package': {
    confirmText: 'Import Package',
    unsaved: 'Import a package and close the current unsaved project?',
    running: 'Import a package and close the current project?',
  },
  'Close Project': {
    unsaved: 'Close the current project and return to Home?',
    running: 'Close the current project and return to Home?',
  },
  Exit: {
    title: 'Exit Tavolen',
    unsaved: 'You have unsaved changes. Exit Tavolen?',
    running: 'Stop running cues and exit Tavolen?',
  },
};

/** The question in words; null when nobody needs to be asked, and the command may run. */
export function wordQuestion(question: Question, situation: Situation): Overlay<boolean> | null {
  const { confirmations, isUnsaved, runningCount } = situation;
  switch (question.action) {
    case 'stopAll':
      if (!confirmations.stopAllRunningCues) return null;
      return {
        ...yesOrNo('danger', {
          title: 'Stop All Running Cues',
          message: 'This will immediately stop all running cues and playback.',
          detail: `Running cues: ${question.runningCount}`,
          confirmText: 'Stop All',
        }),
        isOver: question.isOver,
      };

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

    case 'leave': {
      const { way } = question;
      const { title = way, confirmText = way, unsaved, running } = LEAVING[way];
      if (isUnsaved && confirmations.closeUnsavedProject) {
        const detail = 'Unsaved changes may be lost.';
        return yesOrNo('warning', { title, message: unsaved, detail, confirmText });
      }
      if (runningCount === 0 || !confirmations.stopAllRunningCues) return null;
      const detail = `Running cues: ${runningCount}`;
      return yesOrNo('warning', { title, message: running, detail, confirmText });
    }

    case 'openRecovery':
      return {
        variant: 'warning',
        title: 'Recovered Project Found',
        message: 'Tavolen found recovery data from an unexpected shutdown.',
        detail: question.projectName || 'Untitled',
        // Where nobody is, as in a museum, the clock starts the next day's films in front of this.
        staysBehindFilms: true,
        buttons: [
          { text: 'Discard', answer: false },
          { text: 'Open Recovery', answer: true },
        ],
      };
  }
}

function yesOrNo(
  variant: 'danger' | 'warning',
  wording: { title: string; message: string; detail: string; confirmText: string },
): Overlay<boolean> {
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
