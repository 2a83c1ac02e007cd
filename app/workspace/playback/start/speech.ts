import type { Engine } from '../engine';
import type { Run } from '../run/run';
import type { Start } from './index';

/**
 * Speaks a TTS cue. The page has one voice for all: cues wait for each other, are paused together,
 * and those that are left begin anew when one of them is stopped.
 */
export function createSpeechStart(engine: Engine): Start {
  const speaking = new Set<Run>();

  function speak(run: Run): void {
    const { cue } = run;
    const utterance = new SpeechSynthesisUtterance(cue.text || cue.name);
    const end = () => {
      if (speaking.delete(run)) engine.finishCueWithPostWait(run);
    };
    utterance.onend = end;
    utterance.onerror = ({ error }) => {
      if (error === 'canceled' || error === 'interrupted') return;
      engine.services.log(`Cue ${cue.number} could not be spoken: ${error}`);
      end();
    };
    // A voice that was paused keeps silent, also for what is new.
    speechSynthesis.resume();
    speechSynthesis.speak(utterance);
    if (run.pausedAt !== null) speechSynthesis.pause();
  }

  return (run) => {
    speaking.add(run);
    run.decks.push({
      pause: () => speechSynthesis.pause(),
      resume: () => speechSynthesis.resume(),
      stop() {
        if (!speaking.delete(run)) return;
        speechSynthesis.cancel();
        for (const other of speaking) speak(other);
      },
    });
    engine.beginCue(run);
    speak(run);
  };
}
