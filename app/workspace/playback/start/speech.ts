import type { Engine } from '../engine';
import type { Run } from '../run/run';
import type { Start } from './index';

/**
 * Speaks TTS cues. The page has one voice for all, so they wait for each other. A paused cue keeps
 * the voice, and its place in the text, until another one starts or is resumed.
 */
export function createSpeechStart(engine: Engine): Start {
  /** The cues that still have to be spoken, in the order of their starts. */
  const unspoken = new Set<Run>();
  /** Whose text the voice has. */
  let speaker: Run | null = null;

  function speak(run: Run): void {
    // A paused cue begins its text anew when its turn comes.
    if (speaker) speechSynthesis.cancel();
    speaker = run;
    const { cue } = run;
    const utterance = new SpeechSynthesisUtterance(cue.text || cue.name);
    const end = () => {
      if (speaker !== run) return;
      drop(run);
      engine.finishCueWithPostWait(run);
    };
    utterance.onend = end;
    utterance.onerror = ({ error }) => {
      if (error === 'canceled' || error === 'interrupted') return;
      engine.services.log(`Cue ${cue.number} could not be spoken: ${error}`);
      end();
    };
    speechSynthesis.speak(utterance);
    // A voice that was paused keeps silent, also for what is new.
    speechSynthesis.resume();
  }

  /** Lets the run speak, unless another one does. */
  function goOn(run: Run): void {
    if (speaker === run) speechSynthesis.resume();
    else if (!speaker || isPaused(speaker)) speak(run);
  }

  /** The run has nothing more to say: the next one has the voice. */
  function drop(run: Run): void {
    unspoken.delete(run);
    if (speaker !== run) return;
    speaker = null;
    const next = [...unspoken].find((other) => !isPaused(other));
    if (next) speak(next);
  }

  return (run) => {
    unspoken.add(run);
    run.decks.push({
      pause() {
        if (speaker === run) speechSynthesis.pause();
      },
      resume: () => goOn(run),
      stop() {
        if (speaker === run) speechSynthesis.cancel();
        drop(run);
      },
    });
    engine.beginCue(run);
    if (!isPaused(run)) goOn(run);
  };
}

const isPaused = ({ pausedAt }: Run) => pausedAt !== null;
