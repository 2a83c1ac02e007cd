import { type TimecodeCount, timecodeOfFrame } from '../../../../morvane-core/control/timecode';

export interface MtcCount extends TimecodeCount {
  /** 0 to 3, as the messages name the frame rate. */
  mtcRateCode: number;
}

/**
 * Quarter frames are counted from frame 0. Eight of them spell the time of the even frame at which
 * they begin, the lowest digits first.
 */
export function quarterFrameMessage(quarter: number, count: MtcCount): number[] {
  const piece = quarter % 8;
  const time = timecodeOfFrame((quarter - piece) / 4, count);
  const fields = [time.frames, time.seconds, time.minutes, time.hours | (count.mtcRateCode << 5)];
  const field = fields[piece >> 1] ?? 0;
  return [0xf1, (piece << 4) | (piece % 2 === 0 ? field & 15 : field >> 4)];
}

/** Tells receivers where to go while no quarter frames lead them there. */
export function fullFrameMessage(frame: number, count: MtcCount): number[] {
  const { hours, minutes, seconds, frames } = timecodeOfFrame(frame, count);
  const rateAndHours = hours | (count.mtcRateCode << 5);
  return [0xf0, 0x7f, 0x7f, 1, 1, rateAndHours, minutes, seconds, frames, 0xf7];
}
