/*
 * Draws the children of a group as rows, each with a block set on a scale of seconds, under a
 * ruler and a playhead. draw computes the sequence and measures the width of the view, then
 * renders the rows, and only after that the ruler, the waveforms and the playhead, which rely on
 * both. Scrolling repeats just the ruler and the waveforms, and the steady tick just moves the
 * playhead and turns the page. Positions are kept in seconds and become pixels through
 * pixelsPerSecond, so a new zoom or width needs no conversion of stored values.
 */
import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { formatDurationPrecise } from '../../../morvane-core/time-text';
import { findElement } from '../../../page/find-element';
import { oncePerFrame } from '../../../page/once-per-frame';
import { drawTitle, getTitle, getTitleNumber } from '../../cue-title';
import type { Needs } from '../../services';
import { type Cue, getCueEditorRuntimeModel, getCueTypeIcon } from '../../show-model';
import type { Analyses } from '..';
import { drawWaveform, getWaveformStatus } from '../waveforms/views';
import { createSequenceContext } from './context';
import { createDelayDrag } from './drag-delay';
import {
  type Block,
  describeBlock,
  formatVisibleSpan,
  getPageStart,
  getSequence,
  getSequenceVisibleSeconds,
  getTicks,
  type Sequence,
  stepSequenceZoom,
} from './layout';

type PanelNeeds = Needs<
  'clock' | 'show' | 'playback' | 'cueList' | 'inspector' | 'workspaceWindow' | 'editInProgress'
>;

/** Shows when a group plays its children, and moves them there. */
export interface SequencePanel {
  /** For a steady tick. */
  updateSequencePlayheadFromRunningGroup(): void;
}

/** After the operator has scrolled, the view stays there for a moment. */
const HOLD_MS = { wheel: 1000, press: 1500 };
/**
 * Short blocks are widened to this, so their right edge may lie past their true end. At 30 px per
 * second a block of 2 seconds would be 60 px wide and gets 72.
 */
const LEAST_BLOCK_PX = 72;

/**
 * Bind this once: the listeners it adds to the page and its services are not taken off again.
 */
export function bindSequencePanel(services: PanelNeeds, analyses: Analyses): SequencePanel {
  const { clock, show, playback, cueList, inspector, workspaceWindow, editInProgress } = services;
  const scroller = findElement('sequenceTimeline');
  const rows = findElement('sequenceRows');
  const ruler = findElement('sequenceRuler');
  const playhead = findElement('sequencePlayhead');
  const zoomButton = findElement('sequenceZoomReset');
  const drawSoon = oncePerFrame(clock, draw);
  const context = createSequenceContext(services);
  const drag = createDelayDrag(services, drawSoon);
  let zoom = 100;
  let playheadSeconds = 0;
  let sequence: Sequence | null = null;
  let isPressed = false;
  let heldUntil = 0;

  const isShown = () => inspector.shownTab() === 'timeline' && workspaceWindow.canEditWorkspace();
  const visibleSeconds = () => getSequenceVisibleSeconds(zoom);
  /** The width of the timeline beside the names. It is measured once for each drawing. */
  let viewWidth = 1;
  // With a view of 900 px, zoom 100 shows 30 seconds at 30 px each, and zoom 300 shows 10 seconds
  // at 90 px each.
  const pixelsPerSecond = () => viewWidth / visibleSeconds();

  // Keeps the second at the left edge in place. It is read at the old scale, and the new scroll
  // position is set after draw, since the browser limits scrolling to the width that draw gives
  // the timeline. From zoom 100 to 300 in a view of 900 px, 600 px stands for second 20 and
  // becomes 1800 px.
  function setZoom(percent: number): void {
    const from = scroller.scrollLeft / pixelsPerSecond();
    zoom = percent;
    draw();
    scroller.scrollLeft = from * pixelsPerSecond();
  }

  const select = (child: Cue) => cueList.selectCue(child, { preserveTab: 'timeline' });

  function draw(): void {
    if (!isShown()) return;
    // At least 1, because other steps divide by the scale that comes from this width.
    viewWidth = Math.max(1, scroller.clientWidth - ruler.offsetLeft);
    const group = context.group();
    sequence = group && getSequence(group, show.visible.cues);
    findElement('sequenceMode').textContent = `Mode: ${sequence?.mode ?? '—'}`;
    findElement('sequenceTotal').textContent =
      `Total ${formatDurationPrecise(sequence?.total ?? 0)}`;
    zoomButton.textContent = formatVisibleSpan(visibleSeconds());
    const hint = !group
      ? 'Select a group cue to view its sequence.'
      : sequence?.blocks.length === 0
        ? 'No child cues in this group.'
        : '';
    findElement('sequenceHint').textContent = hint;
    // A short sequence still fills the view, and a longer one is rounded up to whole seconds: 12.4
    // gives 30 at zoom 100, 95.2 gives 96.
    const seconds = Math.max(visibleSeconds(), Math.ceil(sequence?.total ?? 0));
    scroller.style.setProperty('--sequence-width', `${seconds * pixelsPerSecond()}px`);
    render(
      repeat(sequence?.blocks ?? [], ({ child }) => child, row),
      rows,
    );
    // The canvases are looked up in the rows, so those must be rendered first.
    drawVisible();
    placePlayhead();
  }

  function row(block: Block) {
    const { child } = block;
    const { current } = show.visible.selection;
    return html`<div class="sequence-row ${child === current ? 'is-selected' : ''}">
      <button type="button" class="sequence-name" title=${getTitle(child)} @click=${() => select(child)}>
        ${getCueTypeIcon(child)} <span class="cue-title">${drawTitle(child)}</span>
      </button>
      ${sequence?.mode === 'Random' ? nothing : drawBlock(block)}
    </div>`;
  }

  function drawBlock(block: Block) {
    const { child, seconds } = block;
    // During a drag the block follows the pointer while the sequence stays as it was. A dragged
    // start of 0 counts too, hence ?? and not ||.
    const start = drag.startOf(block) ?? block.start;
    const left = start * pixelsPerSecond();
    const width = Math.max(LEAST_BLOCK_PX, seconds * pixelsPerSecond());
    return html`<div
      class="sequence-block"
      style="left: ${left}px; width: ${width}px"
      title=${describeBlock(block)}
      @pointerdown=${(event: PointerEvent) => drag.begin(event, block, pixelsPerSecond())}
      @click=${() => drag.isOver || select(child)}
    >
      ${child.type === 'Audio' ? html`<canvas></canvas>` : nothing}
      <span>${getTitleNumber(child)} · ${formatDurationPrecise(start)}</span>
    </div>`;
  }

  /** The ruler and the waveforms, as far as they are in view. */
  function drawVisible(): void {
    const scale = pixelsPerSecond();
    const from = scroller.scrollLeft / scale;
    const ticks = getTicks(from, visibleSeconds());
    render(
      ticks.map(
        ({ seconds, text }) =>
          html`<span class=${text ? 'is-labelled' : ''} style="left: ${seconds * scale}px">${text}</span>`,
      ),
      ruler,
    );
    // Canvases and audio blocks are matched by their position in the list. This holds because
    // drawBlock makes a canvas for exactly the Audio children; the filter here must stay the same
    // as the condition there. A Random group has no canvases, so nothing is drawn.
    const canvases = [...rows.querySelectorAll('canvas')];
    const audible = sequence?.blocks.filter(({ child }) => child.type === 'Audio') ?? [];
    for (const [i, block] of audible.entries()) {
      const canvas = canvases[i];
      if (canvas) drawStrip(canvas, block, from, scale);
    }
  }

  function drawStrip(canvas: HTMLCanvasElement, block: Block, from: number, scale: number): void {
    const { child, seconds } = block;
    const start = drag.startOf(block) ?? block.start;
    // Of a long block only what is seen is drawn.
    const first = Math.max(0, from - start);
    // Both ends count from the start of the block. For a block of 60 seconds at second 10, in a
    // view of 30 seconds from second 25, they are 15 and 45.
    const last = Math.min(seconds, from + visibleSeconds() - start);
    canvas.hidden = last <= first;
    // Leaving here also means that a block out of view asks for no analysis.
    if (canvas.hidden) return;
    canvas.style.left = `${first * scale}px`;
    canvas.style.width = `${(last - first) * scale}px`;
    // Null until the waveform is ready. The request puts the file in the queue, and onScan brings
    // the next drawing.
    const sound = analyses.requestAudioAnalysis(child);
    const scan = sound ? null : analyses.getScan(child);
    canvas.title = scan ? getWaveformStatus(scan) : '';
    // The block begins at the cue's in point, not at the start of the file, so this is added to
    // get seconds of the file.
    const inSeconds = getCueEditorRuntimeModel(child)?.inSeconds ?? 0;
    drawWaveform(canvas, sound, inSeconds + first, inSeconds + last);
  }

  function placePlayhead(): void {
    playhead.style.transform = `translateX(${playheadSeconds * pixelsPerSecond()}px)`;
  }

  /** Scrolls to the page on which the playhead stands, unless the operator looks elsewhere. */
  function turnPage(): void {
    // At 30 visible seconds a playhead at 47 belongs to the page that begins at 30. Differences of
    // up to 2 px are let be, as the browser may round the scroll position.
    if (isPressed || clock.now() < heldUntil) return;
    const left = getPageStart(playheadSeconds, visibleSeconds()) * pixelsPerSecond();
    if (Math.abs(scroller.scrollLeft - left) > 2) scroller.scrollLeft = left;
  }

  /**
   * Where the running group stands. In a Playlist that goes by the child that is heard: each start
   * takes a moment, and with a clock alone these would add up.
   */
  function getGroupSeconds(group: Cue): number | null {
    // Null for a group that is not running or is paused, which leaves the playhead where it is.
    const run = playback.getActiveCue(group);
    if (!run || run.pausedAt !== null) return null;
    const { current } = playback.getPlaylistWindow(run);
    const child = current && playback.getActiveCue(current);
    const block = sequence?.blocks.find((one) => one.child === current);
    // The group's own elapsed time serves wherever no playing child with a block gives a position,
    // and for a child that is itself a group.
    if (sequence?.mode !== 'Playlist' || child?.phase !== 'playing' || !block || child.isGroup) {
      return playback.getActiveCueDisplayElapsed(run);
    }
    const inSeconds = getCueEditorRuntimeModel(child.cue)?.inSeconds ?? 0;
    const played = playback.getMediaSeconds(child) - inSeconds;
    // Kept within the block. With a start of 20, a length of 25 and an in point of 10, a media
    // position of 42 gives 32 played seconds, cut to 25, so the playhead stands at 45.
    return block.start + Math.min(block.seconds, Math.max(0, played));
  }

  const hold = (ms: number) => {
    heldUntil = clock.now() + ms;
  };
  scroller.addEventListener('scroll', oncePerFrame(clock, drawVisible));
  scroller.addEventListener('pointerdown', () => {
    isPressed = true;
  });
  for (const type of ['pointerup', 'pointercancel'] as const) {
    // The pointer may also be let go outside of the timeline.
    window.addEventListener(type, () => {
      // The listener is on the window, so only a press that began in the timeline may start a
      // hold.
      if (isPressed) hold(HOLD_MS.press);
      isPressed = false;
    });
  }
  // Moves only the mark, not the playback. The next tick of a running group puts it back.
  ruler.addEventListener('click', ({ clientX }) => {
    const x = clientX - ruler.getBoundingClientRect().left;
    playheadSeconds = Math.max(0, x) / pixelsPerSecond();
    placePlayhead();
  });
  findElement('tab-timeline').addEventListener(
    'wheel',
    (event) => {
      if (event.altKey) {
        event.preventDefault();
        event.stopPropagation();
        setZoom(stepSequenceZoom(zoom, event.deltaY < 0 ? 1 : -1));
        return;
      }
      hold(HOLD_MS.wheel);
      // Some browsers turn Shift and wheel into a sideways movement themselves; deltaX is then set
      // and the scrolling is left to them.
      if (!event.shiftKey || event.deltaX !== 0) return;
      event.preventDefault();
      scroller.scrollLeft += event.deltaY;
    },
    { capture: true, passive: false },
  );
  // The next zoom is a function, so that it is worked out from the zoom at the time of the click.
  const bindZoom = (id: IdInHtml, next: () => number) =>
    findElement(id).addEventListener('click', () => setZoom(next()));
  bindZoom('sequenceZoomOut', () => stepSequenceZoom(zoom, -1));
  bindZoom('sequenceZoomIn', () => stepSequenceZoom(zoom, 1));
  bindZoom('sequenceZoomReset', () => 100);

  show.onChange((changes) => {
    if (changes.some(({ what }) => what !== 'file')) drawSoon();
  });
  editInProgress.onChange(drawSoon);
  inspector.onTabShown(drawSoon);
  analyses.onScan(drawSoon);
  // A new width changes the scale, so everything is drawn again. The observer also reports once
  // when it starts.
  new ResizeObserver(drawSoon).observe(scroller);

  return {
    updateSequencePlayheadFromRunningGroup() {
      const group = isShown() ? context.group() : null;
      const seconds = group && getGroupSeconds(group);
      // Without movement the page is not turned either, so a view scrolled by hand stays put.
      if (seconds === null || seconds === playheadSeconds) return;
      playheadSeconds = seconds;
      placePlayhead();
      turnPage();
    },
  };
}
