import type { Clock } from '../../../../morvane-core/clock';
import { SAMPLE_RATE } from '../mixer/rate';
import type { SoundSource } from './output-devices';
import { createSoundWatch } from './sound-watch';

/** What is mixed at once, in frames: 5 ms. */
export const BLOCK = 256;
/**
 * So much waits in a device that lets it be replaced: a program may stand still for 190 ms, and nobody
 * hears it.
 */
export const MOST_WAITING = 36 * BLOCK;

const FIRST_LEAD = 4 * BLOCK;
const LONGEST_LEAD = 16 * BLOCK;
/**
 * While something sounds, so much more is mixed ahead: systems pause for 20 ms now and then. A GO into
 * silence needn't wait for that. The device gets time to begin with the sound first.
 */
const RESERVE = 4 * BLOCK;
/** A gap was heard, so that another one may not come. */
const AFTER_GAP = 4 * BLOCK;
export const LONGEST_AHEAD = LONGEST_LEAD + RESERVE;

interface MixAhead {
  /** How long before it is heard sound is mixed, in frames. */
  readonly lead: number;
  /** How often the sound came too late. */
  readonly gaps: number;
  /** The device begins to play. */
  begin(): void;
  /** Mixes what the device has room for. `hadGap`: since the last time, it had nothing to play. */
  fill(room: number, hadGap: boolean): void;
}

interface MixAheadNeeds {
  clock: Pick<Clock, 'now'>;
  source: SoundSource;
  channels: number;
  /** Hands the next frames to the device, interleaved. */
  write(block: Float32Array): void;
}

/**
 * Mixes sound ahead of a device that keeps what it was given: further once that was too little, or
 * nearly, and less far again while nothing sounds.
 */
export function createMixAhead({ clock, source, channels, write }: MixAheadNeeds): MixAhead {
  const block = new Float32Array(BLOCK * channels);
  const watchSound = createSoundWatch();
  let lead = FIRST_LEAD;
  let reserve = 0;
  let gaps = 0;
  let lastFill = 0;

  function setLead(frames: number, more: number): void {
    lead = Math.min(LONGEST_LEAD, Math.max(FIRST_LEAD, frames));
    reserve = more;
  }

  /** It was close when more than half of the longest pause had passed that isn't heard. */
  function checkPace(hadGap: boolean): void {
    const now = clock.now();
    const isClose = ((now - lastFill) * SAMPLE_RATE) / 1000 > (lead + reserve) / 2;
    lastFill = now;
    if (hadGap) gaps += 1;
    if (hadGap) setLead(lead + AFTER_GAP, reserve);
    else if (isClose) setLead(lead + BLOCK, reserve);
  }

  return {
    get lead() {
      return lead + reserve;
    },
    get gaps() {
      return gaps;
    },
    begin() {
      lastFill = clock.now();
    },
    fill(room, hadGap) {
      checkPace(hadGap);
      for (let left = room; left >= BLOCK; left -= BLOCK) {
        source.render(block, channels);
        write(block);
        const lasting = watchSound(BLOCK, source.voices());
        if (lasting === 'sound') setLead(lead, RESERVE);
        else if (lasting === 'silence') setLead(reserve > 0 ? lead : lead - BLOCK, 0);
      }
    },
  };
}
