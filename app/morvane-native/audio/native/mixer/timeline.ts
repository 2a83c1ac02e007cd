import { silenceOf } from './loudness';
import type { Mixer, MixerState } from './mixer';

/** The last frames that a device was given, as far as it lets them be replaced. */
export interface Replaceable {
  /** How many they are, as far as the device has told. */
  readonly frames: number;
  /** Takes the device's latest news. */
  look(): void;
  /**
   * What the device is given next takes the place of the last so many. Where those are mere silence, and
   * all that it still has before them, too, it may begin as soon as it arrives, so that nothing of it is
   * lost on the way. `silence`: so many frames before them are silent, or 0 where they sound themselves.
   */
  replace(frames: number, silence: number): void;
}

/**
 * The mixer works far ahead of what is heard, so that the sound never breaks off, and yet an order is
 * heard at once. For that the mixer goes back to the first frame that can still be replaced, takes the
 * order there, and mixes on from it anew. Whatever changes the mixer goes through here: else the next
 * order would undo it.
 */
export interface Timeline {
  /** Orders that come together go back once. */
  change(order: () => void): void;
  /** Mixes the next frames. Answers whether any of them are new, and not just replaced. */
  render(target: Float32Array, channels: number): boolean;
}

interface TimelineNeeds {
  mixer: Mixer;
  /** Undefined where the device lets nothing be replaced. */
  replaceable(): Replaceable | undefined;
  /** This is known of the frame on which an order would act now. */
  tell(state: MixerState): void;
}

export function createTimeline({ mixer, replaceable, tell }: TimelineNeeds): Timeline {
  /**
   * The pieces that can be mixed anew, the first of them perhaps only in part. Nobody goes back behind
   * the last order.
   */
  const open: { before: MixerState; frames: number }[] = [];
  let openFrames = 0;
  let outputs = 0;
  let replacedFrames = 0;
  let told: MixerState | null = null;

  /**
   * What can't be replaced any more is as good as heard. The device hasn't got the `newest` frames yet.
   * Answers how many frames can be mixed anew.
   */
  function settle(newest = 0): number {
    const most = open.length > 0 ? newest + (replaceable()?.frames ?? 0) : 0;
    for (let [first] = open; first && openFrames - first.frames >= most; [first] = open) {
      openFrames -= first.frames;
      open.shift();
    }
    const now = open[0]?.before ?? mixer.state;
    if (now !== told) tell(now);
    told = now;
    return Math.min(most, openFrames);
  }

  function goBack(): void {
    if (open.length > 0) replaceable()?.look();
    const frames = settle();
    const [first] = open;
    if (!first) return;
    mixer.goBack(first.before);
    // The order acts behind what is settled of the first piece.
    const settled = openFrames - frames;
    if (settled > 0) {
      mixer.render(new Float32Array(settled * outputs), outputs);
      tell(mixer.state);
    }
    const { sounding, fading, ltc, heard } = mixer.state;
    const sounds = sounding + fading.length + ltc.size > 0;
    replaceable()?.replace(frames, sounds ? 0 : silenceOf(heard));
    replacedFrames += frames;
    open.length = 0;
    openFrames = 0;
  }

  return {
    change(order) {
      goBack();
      order();
      told = null;
      settle();
    },

    render(target, channels) {
      const frames = target.length / channels;
      outputs = channels;
      if (replaceable()) {
        open.push({ before: mixer.keepState(), frames });
        openFrames += frames;
      }
      mixer.render(target, channels);
      settle(frames);
      const isNew = frames > replacedFrames;
      replacedFrames = Math.max(0, replacedFrames - frames);
      return isNew;
    },
  };
}
