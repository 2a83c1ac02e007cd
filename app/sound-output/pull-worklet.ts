import { BLOCK, FIRST_LEAD, type Lead } from '../morvane-core/sound/sound-output';

/**
 * Plays what the mixer sends, and asks for more each time the device has taken a block. So the
 * device's own clock drives the mixer.
 */
declare class AudioWorkletProcessor {
  readonly port: MessagePort;
}
declare function registerProcessor(
  name: string,
  processor: new (
    options: Options,
  ) => AudioWorkletProcessor & {
    process(inputs: unknown, outputs: Float32Array[][]): boolean;
  },
): void;

interface Options {
  /** How far ahead of the device to ask at first, in frames. */
  processorOptions: { lead: number };
}

const LONGEST_LEAD = 6 * BLOCK;

class PullProcessor extends AudioWorkletProcessor {
  #blocks: Float32Array[] = [];
  /** Samples of the first block that are played already. */
  #played = 0;
  #channels = 1;
  #heldFrames = 0;
  #askedFrames = 0;
  #lead: number;
  #ended = false;
  /**
   * Whether blocks are passed to the device. After a gap, as at the start, enough of them are
   * gathered first, so that one gap doesn't become many.
   */
  #flowing = false;

  constructor({ processorOptions }: Options) {
    super();
    this.#lead = processorOptions.lead;
    this.port.onmessage = ({ data }: MessageEvent<Float32Array | 'end' | 'shorten-lead'>) => {
      if (data === 'end') {
        this.#ended = true;
        return;
      }
      if (data === 'shorten-lead') {
        this.#setLead(this.#lead - BLOCK, false);
        return;
      }
      // This block took so long that the device has played more than half of what was here. One
      // that takes twice as long would leave a gap, so from now on sound is asked for earlier.
      const isClose = this.#heldFrames < (this.#lead - BLOCK) / 2;
      if (this.#flowing && isClose) this.#setLead(this.#lead + BLOCK, false);
      this.#blocks.push(data);
      this.#heldFrames += data.length / this.#channels;
      this.#askedFrames -= BLOCK;
    };
  }

  process(_inputs: unknown, [output = []]: Float32Array[][]): boolean {
    this.#channels = output.length;
    const frames = output[0]?.length ?? 0;
    this.#flowing ||= this.#heldFrames >= this.#lead;
    if (this.#flowing && this.#take(output, frames) < frames) {
      this.#flowing = false;
      this.#setLead(this.#lead + BLOCK, true);
    }
    while (this.#heldFrames + this.#askedFrames < this.#lead) {
      this.#askedFrames += BLOCK;
      this.port.postMessage('more');
    }
    return !this.#ended;
  }

  #setLead(frames: number, late: boolean): void {
    this.#lead = Math.min(LONGEST_LEAD, Math.max(FIRST_LEAD, frames));
    this.port.postMessage({ late, lead: this.#lead } satisfies Lead);
  }

  /** Hands the next frames to the device. Answers how many there were. */
  #take(output: Float32Array[], frames: number): number {
    let done = 0;
    for (let block = this.#blocks[0]; block && done < frames; block = this.#blocks[0]) {
      for (; done < frames && this.#played < block.length; done += 1) {
        for (const channel of output) {
          channel[done] = block[this.#played] as number;
          this.#played += 1;
        }
      }
      if (this.#played < block.length) break;
      this.#blocks.shift();
      this.#played = 0;
    }
    this.#heldFrames -= done;
    return done;
  }
}

registerProcessor('pull', PullProcessor);
