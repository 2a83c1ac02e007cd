import { findElement } from '../../../page/find-element';
import { type Cue, getDurationSeconds } from '../../show-model';
import type { AudioAnalysis } from '../waveforms/analysis';
import { drawLine, drawWaveform, getWaveformStatus } from '../waveforms/views';
import type { Editor } from './editor';
import type { Preview } from './preview';
import {
  clampViewport,
  ease,
  getRulerTexts,
  normalizeWheelDelta,
  percentAtX,
  WHOLE,
  type WheelZoom,
  xOfPercent,
  zoomByWheel,
} from './viewport';

/** A share of the media, and how far down the waveform, from 0 to 1. */
export interface Place {
  percent: number;
  top: number;
}

/** As a `MouseEvent` has it. */
type PagePoint = Pick<MouseEvent, 'clientX' | 'clientY'>;

/** The waveform with its ruler and its playhead, as far as the zoom shows them. */
export interface View {
  /** Where a share of the media lies in the view, on whole pixels of the screen; null outside. */
  xOf(percent: number): number | null;
  /** Whether a grip beside this place has room in the view, to the right of it or to its left. */
  hasRoom(x: number, side: 'right' | 'left'): boolean;
  /**
   * The points without those that lie on the same pixel as one before them: a show may hold
   * thousands. `topOf` tells how far down a point is, from 0 to 1; without it they lie in one row.
   */
  withoutCovered<Point extends { percent: number }>(
    points: readonly Point[],
    topOf?: (point: Point) => number,
  ): Point[];
  /** The same as `xOf`; for a place outside of the view, its nearer side. */
  edgeOf(percent: number): number;
  /** The nearest place on the waveform to a point of the page. */
  placeOf(point: PagePoint): Place;
  /** Where a place lies on the page, also when the zoom doesn't show it. */
  pointOf(place: Place): PagePoint;
  draw(cue: Cue | null, topsOf: TopsOf): void;
}

/** How far down the envelope runs in each of `count` columns, from one share of the media on. */
export type TopsOf = (cue: Cue, from: number, to: number, count: number) => Float32Array | null;

/** As wide as the widest grip. */
const GRIP_PX = 40;

export function createView(editor: Editor, preview: Preview): View {
  const { services, analyses, wave } = editor;
  const { clock, playback } = services;
  const canvas = findElement('cueEditorCanvas', HTMLCanvasElement);
  const line = findElement('cueEditorLine', HTMLCanvasElement);
  const status = findElement('cueEditorStatus');
  const playhead = findElement('cueEditorPlayhead');
  const ruler = findElement('cueEditorRuler');
  let viewport = WHOLE;
  let zoom: WheelZoom | null = null;
  let wheel = { delta: 0, x: 0 };
  let lastStep = 0;
  let cue: Cue | null = null;
  let analysis: { of: Cue | null; key: string; sound: AudioAnalysis | null } | null = null;
  let isMoving = false;

  /**
   * The size of the view. It is measured once for each drawing: measured in between, the page would
   * have to be laid out anew.
   */
  let width = 1;
  let height = 1;

  wave
    .closest('.tab-content')
    ?.addEventListener('wheel', onWheel, { capture: true, passive: false });

  function onWheel(event: Event): void {
    if (!(event instanceof WheelEvent) || !event.ctrlKey) return;
    if (!(event.target instanceof Node) || !wave.contains(event.target)) return;
    event.preventDefault();
    event.stopPropagation();
    const x = event.clientX - wave.getBoundingClientRect().left;
    const delta = wheel.delta + normalizeWheelDelta(event, wave.clientHeight);
    if (wheel.delta === 0) clock.frame(flushWheelZoom);
    wheel = { delta, x: Math.min(width, Math.max(0, x)) };
  }

  /** Zooms by all turns of the wheel since the last frame at once. */
  function flushWheelZoom(): void {
    const { delta, x } = wheel;
    wheel = { delta: 0, x };
    const next = zoomByWheel(viewport, zoom?.to ?? viewport, width, x, delta);
    if (!next) return;
    if (!zoom) {
      lastStep = clock.now();
      clock.frame(animateZoom);
    }
    zoom = next;
  }

  function animateZoom(): void {
    if (!zoom) return;
    const now = clock.now();
    viewport = ease(viewport, zoom, width, now - lastStep);
    lastStep = now;
    if (viewport === zoom.to) zoom = null;
    else clock.frame(animateZoom);
    editor.drawSoon();
  }

  /**
   * Where the playhead stands: at the preview's place, else at that of the running cue, else where
   * a preview would begin.
   */
  function getPlayheadSeconds(of: Cue): { seconds: number; moves: boolean } {
    const previewed = preview.positionOf(of);
    const active = playback.getActiveCue(of);
    if (previewed !== null || !active) {
      return { seconds: previewed ?? preview.idlePositionOf(of), moves: preview.isPlaying(of) };
    }
    const moves = active.phase === 'playing' && active.pausedAt === null;
    return { seconds: playback.getMediaSeconds(active), moves };
  }

  function movePlayhead(): void {
    isMoving = false;
    const duration = cue ? getDurationSeconds(cue) : 0;
    if (!cue || duration === 0 || !editor.isShown()) {
      playhead.hidden = true;
      return;
    }
    const { seconds, moves } = getPlayheadSeconds(cue);
    const x = xOfPercent(viewport, width, Math.min(100, (seconds / duration) * 100));
    playhead.hidden = x < 0 || x > width;
    playhead.style.transform = `translateX(${x}px)`;
    playhead.classList.toggle('is-moving', moves);
    if (!moves) return;
    isMoving = true;
    clock.frame(movePlayhead);
  }

  /**
   * The waveform of the cue. It is asked for when the cue is first shown, and whenever its scan
   * gets on.
   */
  function getAnalysis(of: Cue): AudioAnalysis | null {
    const key = analyses.getAudioAnalysisKey(of);
    const isNew = analysis?.of !== of || analysis.key !== key;
    const sound = analyses.requestAudioAnalysis(of, isNew ? { isShown: true } : {});
    // Kept here as well: the settings may forbid keeping waveforms for later, and this one is still
    // shown.
    analysis = { of, key, sound: sound ?? (isNew ? null : (analysis?.sound ?? null)) };
    return analysis.sound;
  }
  analyses.onScan((key, ready) => {
    if (ready && analysis?.key === key) analysis.sound = ready;
  });

  return {
    xOf(percent) {
      const x = xOfPercent(viewport, width, percent);
      const { devicePixelRatio } = window;
      const isSeen = x >= 0 && x <= width;
      return isSeen ? Math.round(x * devicePixelRatio) / devicePixelRatio : null;
    },
    hasRoom: (x, side) => (side === 'left' ? x : width - x) >= GRIP_PX,
    withoutCovered(points, topOf = () => 0) {
      const taken = new Set<string>();
      return points.filter((point) => {
        const x = Math.round(xOfPercent(viewport, width, point.percent));
        const pixel = `${x} ${Math.round(topOf(point) * height)}`;
        const isFree = !taken.has(pixel);
        taken.add(pixel);
        return isFree && x >= -1 && x <= width + 1;
      });
    },
    edgeOf: (percent) => Math.min(width, Math.max(0, xOfPercent(viewport, width, percent))),
    placeOf({ clientX, clientY }) {
      const box = wave.getBoundingClientRect();
      return {
        percent: percentAtX(viewport, width, clientX - box.left),
        top: Math.min(1, Math.max(0, (clientY - box.top) / Math.max(1, box.height))),
      };
    },
    pointOf({ percent, top }) {
      const box = wave.getBoundingClientRect();
      return {
        clientX: box.left + xOfPercent(viewport, width, percent),
        clientY: box.top + top * box.height,
      };
    },
    draw(shown, topsOf) {
      cue = shown;
      width = Math.max(1, wave.clientWidth);
      height = Math.max(1, wave.clientHeight);
      viewport = clampViewport(viewport, width);
      const duration = cue ? getDurationSeconds(cue) : 0;
      const isAudio = cue !== null && cue.type === 'Audio';
      const sound = cue && isAudio ? getAnalysis(cue) : null;
      const scan = cue && isAudio && !sound ? analyses.getScan(cue) : null;
      status.textContent = scan ? getWaveformStatus(scan) : '';
      wave.title = sound ? 'Waveform Source: Native Media Engine' : status.textContent;
      wave.classList.toggle('is-zoomed', viewport.zoom > 1);

      const from = percentAtX(viewport, width, 0);
      const to = percentAtX(viewport, width, width);
      drawWaveform(canvas, sound, (from / 100) * duration, (to / 100) * duration);
      drawLine(line, [from, to, isAudio && cue?.cueEditorGainEnvelope], (count) =>
        cue && isAudio ? topsOf(cue, from, to, count) : null,
      );
      const texts = getRulerTexts(viewport, width, duration);
      for (const [i, text] of texts.entries()) {
        const label = ruler.children[i] ?? ruler.appendChild(document.createElement('span'));
        if (label.textContent !== text) label.textContent = text;
      }
      if (!isMoving) movePlayhead();
    },
  };
}
