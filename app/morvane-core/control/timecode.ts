import type { DeepReadonly } from '../deep-readonly';
import type { MidiProfile } from '../settings/profiles';
import { withPlainDigits } from '../time-text';
import { getMidiReadiness, type MidiReadiness } from './midi-readiness';

/**
 * SMPTE timecode. A label, "HH:MM:SS:FF", is what people read; a frame number counts the frames
 * since 00:00:00:00 and is what to compute with.
 */

/** The frame rates that a Timecode cue can run at. */
export type TimecodeFrameRate = '23.976' | '24' | '25' | '29.97df' | '29.97ndf' | '30';

export type TimecodeSource = 'internal' | 'mtc' | 'ltc';

/** How labels count frames. Drop frame skips labels, so that they keep to the clock. */
export interface TimecodeCount {
  nominalFps: number;
  dropFrame: boolean;
}

export interface TimecodeRate extends TimecodeCount {
  /** How fast frames pass. */
  actualFps: number;
}

export interface TimecodeParts {
  hours: number;
  minutes: number;
  seconds: number;
  frames: number;
}

const rates: Record<TimecodeFrameRate, TimecodeRate> = {
  '23.976': { actualFps: 24000 / 1001, nominalFps: 24, dropFrame: false },
  '24': { actualFps: 24, nominalFps: 24, dropFrame: false },
  '25': { actualFps: 25, nominalFps: 25, dropFrame: false },
  '29.97df': { actualFps: 30000 / 1001, nominalFps: 30, dropFrame: true },
  '29.97ndf': { actualFps: 30000 / 1001, nominalFps: 30, dropFrame: false },
  '30': { actualFps: 30, nominalFps: 30, dropFrame: false },
};

const droppedPerMinute = 2;
const dropFramesPerMinute = 60 * 30 - droppedPerMinute;
const dropFramesPerTenMinutes = 10 * dropFramesPerMinute + droppedPerMinute;

export function normalizeTimecodeFrameRate(rate: unknown): TimecodeFrameRate {
  const known = String(rate ?? '').toLowerCase();
  return Object.hasOwn(rates, known) ? (known as TimecodeFrameRate) : '29.97ndf';
}

export function getTimecodeRateInfo(rate: unknown): TimecodeRate {
  return rates[normalizeTimecodeFrameRate(rate)];
}

/** The last frame number of a second. */
export function getTimecodeMaxFrame(rate: unknown): number {
  return getTimecodeRateInfo(rate).nominalFps - 1;
}

export function normalizeTimecodeSource(source: unknown): TimecodeSource {
  const known = String(source ?? '').toLowerCase();
  return known === 'mtc' || known === 'ltc' ? known : 'internal';
}

export function getTimecodeSourceLabel(source: unknown): string {
  return normalizeTimecodeSource(source).toUpperCase();
}

/** Fills up what was typed from the left: "1:2" is 01:02:00:00. Other texts stay as they are. */
export function completeTimecodeInput(typed: unknown): string {
  const text = withPlainDigits(String(typed ?? '')).trim();
  const parts = text.split(':').map((part) => part.trim());
  if (parts.length > 4 || !parts.every((part) => /^\d{1,2}$/.test(part))) return text;
  while (parts.length < 4) parts.push('0');
  return parts.map((part) => part.padStart(2, '0')).join(':');
}

/** The label that the text means, or the fallback when it means none. */
export function normalizeTimecodeValue(
  text: unknown,
  rate: unknown = '29.97ndf',
  fallback = '01:00:00:00',
): string {
  const label = completeTimecodeInput(text);
  if (!/^\d\d:\d\d:\d\d:\d\d$/.test(label)) return fallback;
  const { hours, minutes, seconds, frames } = readLabel(label);
  const exists =
    (hours < 24 || label === '24:00:00:00') &&
    minutes < 60 &&
    seconds < 60 &&
    frames <= getTimecodeMaxFrame(rate);
  return exists ? label : fallback;
}

export function parseTimecodeToFrameNumber(label: unknown, rate: unknown): number {
  const { hours, minutes, seconds, frames } = readLabel(
    normalizeTimecodeValue(label, rate, '00:00:00:00'),
  );
  const { nominalFps, dropFrame } = getTimecodeRateInfo(rate);
  const allMinutes = hours * 60 + minutes;
  const dropped = dropFrame ? droppedPerMinute * (allMinutes - Math.floor(allMinutes / 10)) : 0;
  return Math.max(0, (allMinutes * 60 + seconds) * nominalFps + frames - dropped);
}

/** The time that a frame bears. After 24 hours it begins anew. */
export function timecodeOfFrame(
  frameNumber: number,
  { nominalFps, dropFrame }: TimecodeCount,
): TimecodeParts {
  let frame = wholeFrames(frameNumber);
  if (dropFrame) {
    frame %= 24 * 6 * dropFramesPerTenMinutes;
    const tens = Math.floor(frame / dropFramesPerTenMinutes);
    const rest = frame % dropFramesPerTenMinutes;
    frame += 9 * droppedPerMinute * tens;
    if (rest >= droppedPerMinute) {
      frame += droppedPerMinute * Math.floor((rest - droppedPerMinute) / dropFramesPerMinute);
    }
  }
  const parts = splitFrames(frame, nominalFps);
  return { ...parts, hours: parts.hours % 24 };
}

export function formatTimecodeFrameNumber(frameNumber: number, rate: unknown): string {
  return writeLabel(timecodeOfFrame(frameNumber, getTimecodeRateInfo(rate)));
}

/** The text of a length: no label is dropped, and hours go on after 23. */
export function formatTimecodeDurationFrames(frameCount: number, rate: unknown): string {
  return writeLabel(splitFrames(wholeFrames(frameCount), getTimecodeRateInfo(rate).nominalFps));
}

/** What a Timecode cue stores. */
export interface TimecodeCueFields {
  readonly timecodeSource?: string;
  readonly timecodeFrameRate?: string;
  readonly timecodeRangeFrom?: string;
  readonly timecodeRangeTo?: string;
  /** The start, in older shows. */
  readonly timecodeTime?: string;
  readonly timecodeMidiProfileId?: string;
  readonly timecodeMixerOutput?: number;
}

export interface TimecodeRange {
  from: string;
  to: string;
  fromFrame: number;
  toFrame: number;
  /** At least 1. */
  durationFrames: number;
}

/** Where the cue runs from and to. An end that doesn't lie after the start is a second after it. */
export function getTimecodeCueRange(
  cue: TimecodeCueFields,
  rate: unknown = cue.timecodeFrameRate,
): TimecodeRange {
  const { nominalFps } = getTimecodeRateInfo(rate);
  const from = normalizeTimecodeValue(
    cue.timecodeRangeFrom,
    rate,
    normalizeTimecodeValue(cue.timecodeTime, rate),
  );
  const fromFrame = parseTimecodeToFrameNumber(from, rate);
  const hourLater = formatTimecodeFrameNumber(fromFrame + nominalFps * 3600, rate);
  let to = normalizeTimecodeValue(cue.timecodeRangeTo, rate, hourLater);
  let toFrame = parseTimecodeToFrameNumber(to, rate);
  if (toFrame <= fromFrame) {
    toFrame = fromFrame + nominalFps;
    to = formatTimecodeFrameNumber(toFrame, rate);
  }
  return { from, to, fromFrame, toFrame, durationFrames: toFrame - fromFrame };
}

/** Whether the cue could start. Without a list of outputs, the MIDI device itself isn't looked for. */
export function getTimecodeCueValidation<Output extends { id: string; name: string }>(
  cue: TimecodeCueFields,
  profiles: readonly DeepReadonly<MidiProfile>[],
  outputs?: readonly Output[],
): MidiReadiness<Output> {
  const source = normalizeTimecodeSource(cue.timecodeSource);
  if (source === 'mtc') return getMidiReadiness(cue.timecodeMidiProfileId, profiles, outputs);
  const hasOutput = Math.round(Number(cue.timecodeMixerOutput)) > 0;
  if (source === 'ltc' && !hasOutput) return { ok: false, message: 'No Mixer Output Assigned' };
  return { ok: true, message: 'Ready' };
}

function wholeFrames(frames: number): number {
  return Math.max(0, Math.floor(frames) || 0);
}

function splitFrames(frame: number, nominalFps: number): TimecodeParts {
  const seconds = Math.floor(frame / nominalFps);
  return {
    hours: Math.floor(seconds / 3600),
    minutes: Math.floor(seconds / 60) % 60,
    seconds: seconds % 60,
    frames: frame % nominalFps,
  };
}

function readLabel(label: string): TimecodeParts {
  const [hours = 0, minutes = 0, seconds = 0, frames = 0] = label.split(':').map(Number);
  return { hours, minutes, seconds, frames };
}

function writeLabel({ hours, minutes, seconds, frames }: TimecodeParts): string {
  return [hours, minutes, seconds, frames].map((part) => String(part).padStart(2, '0')).join(':');
}
