import { createQueue } from '../../../morvane-core/queue';
import { type Overlay, openOverlay } from '../../../page/overlays';
import { confirmTrace } from '../../confirm-trace';
import { findStakes, type Question } from '../../question';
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
  let standing = 0;

  function wordNow(question: Question): Overlay<boolean> | null {
    const { settings, show, playback } = services;
    const agreed = question.action === 'leave' ? question.agreed : undefined;
    return wordQuestion(question, {
      confirmations: settings.document.confirmations,
      ...findStakes(show.file, playback.activeCues(), agreed),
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
    // The offer of a recovery may stand for days. It waits for its turn, and others lie on top of
    // it.
    if (question.action === 'openRecovery') return queue(async () => {}).then(() => ask(question));
    // Stop All also comes by MIDI and OSC while a question waits. When nobody has to confirm it, it
    // acts at once. But no show goes away below its question.
    const isNext = question.action !== 'leave' || standing === 0;
    if (wordNow(question) || !isNext) {
      standing += 1;
      return queue(() => ask(question)).finally(() => {
        standing -= 1;
      });
    }
    confirmTrace('Not to be asked', question);
    return true;
  };
}
