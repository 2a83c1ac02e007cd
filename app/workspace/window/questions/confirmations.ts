import { createQueue } from '../../../morvane-core/queue';
import { type Overlay, openOverlay } from '../../../page/overlays';
import { confirmTrace } from '../../confirm-trace';
import type { Question } from '../../question';
import type { Needs } from '../../services';
import { wordQuestion } from './questions';

/**
 * Asks one question after the other, each by the settings as they are when its turn comes. A
 * question that can't be shown is answered with no.
 */
export function createConfirmations(
  services: Needs<'settings' | 'show' | 'playback'>,
  open: (overlay: Overlay<boolean>) => Promise<boolean> = openOverlay,
): (question: Question) => true | Promise<boolean> {
  const queue = createQueue();

  function wordNow(question: Question): Overlay<boolean> | null {
    const { settings, show, playback } = services;
    return wordQuestion(question, {
      confirmations: settings.document.confirmations,
      saved: show.file.saved,
      runningCount: playback.activeCues().length,
    });
  }

  async function ask(question: Question): Promise<boolean> {
    try {
      const overlay = wordNow(question);
      confirmTrace(overlay ? 'Dialog requested' : 'Not to be asked', question);
      const answer = overlay ? await open(overlay) : true;
      confirmTrace('Dialog promise resolved', answer);
      return answer;
    } catch (error) {
      console.error('[CONFIRM ERROR] Dialog creation failed', error);
      // The answer "no" would delete unsaved work that the operator was never offered.
      if (question.action === 'openRecovery') throw error;
      return false;
    }
  }

  return (question) => {
    // Stop All also comes by MIDI and OSC while a question waits. When nobody has to confirm it, it
    // acts at once.
    if (wordNow(question)) return queue(() => ask(question));
    confirmTrace('Not to be asked', question);
    return true;
  };
}
