import { html, render } from 'lit-html';
import {
  formatTimecodeDurationFrames,
  formatTimecodeFrameNumber,
  getTimecodeSourceLabel,
} from '../../../morvane-core/control/timecode';
import { followPointer } from '../../../page/pointer-drag';
import type { TimecodePosition } from '../../control';
import type { Engine } from '../engine';
import type { Run } from '../run/run';
import {
  cardHead,
  getPointerFractionOnElement,
  markState,
  partOf,
  showTarget,
  writeFill,
  writeText,
} from './card-parts';
import type { PageCard } from './running-card';
import { createTimecodeSeek } from './timecode-seek';

/** Shows running timecode in large digits, and moves it where its track is pressed or dragged. */
export function createTimecodeCard(engine: Engine, run: Run): PageCard {
  const { cue } = run;
  const { control } = engine.services;
  const seek = createTimecodeSeek(engine, run);

  function aim(event: PointerEvent): { frame: number; position: TimecodePosition } | null {
    const track = event.currentTarget as HTMLElement;
    const position = control.getTimecode(run);
    if (!position || track.clientWidth === 0) return null;
    const { fromFrame, toFrame, frameRate } = position;
    const fraction = getPointerFractionOnElement(event, track);
    const frame = fromFrame + fraction * Math.max(1, toFrame - fromFrame);
    showTarget(track, fraction, formatTimecodeFrameNumber(frame, frameRate));
    return { frame, position };
  }
  function drag(event: PointerEvent): void {
    const target = aim(event);
    if (!target) return;
    seek.seekTo(target.frame, target.position);
    refresh();
  }
  function press(event: PointerEvent): void {
    event.preventDefault();
    if (event.button !== 0) return;
    followPointer(event.currentTarget as HTMLElement, event, {
      move: drag,
      end() {
        seek.letGo();
        refresh();
      },
    });
    drag(event);
  }

  const element = document.createElement('div');
  element.className = 'running-cue-card running-timecode-card';
  render(
    html`${cardHead(engine, run)}
      <div class="running-timecode-readout timecode" data-i18n-ignore></div>
      <div
        class="running-cue-track running-timecode-seek-track"
        title="Click or drag to seek timecode"
        @pointerenter=${aim}
        @pointermove=${aim}
        @pointerdown=${press}
      >
        <div class="running-cue-fill"></div>
        <span class="running-cue-tooltip" data-i18n-ignore></span>
      </div>
      <div class="running-cue-times" data-i18n-ignore>
        <span class="running-cue-total"></span>
      </div>`,
    element,
  );
  const source = partOf(element, 'running-cue-number');
  const name = partOf(element, 'running-cue-name');
  const readout = partOf(element, 'running-timecode-readout');
  const fill = partOf(element, 'running-cue-fill');
  const left = partOf(element, 'running-cue-total');

  function refresh(): void {
    const position = control.getTimecode(run);
    if (!position) return;
    const { fromFrame, toFrame, frameRate } = position;
    writeText(source, `${getTimecodeSourceLabel(position.source)} -`);
    writeText(name, cue.name || cue.number || 'Timecode Cue');
    const frame = seek.getPreview() ?? position.frame;
    writeText(readout, formatTimecodeFrameNumber(frame, frameRate));
    const part = (frame - fromFrame) / Math.max(1, toFrame - fromFrame);
    writeFill(fill, Math.min(100, Math.max(0, part * 100)));
    writeText(left, `-${formatTimecodeDurationFrames(Math.max(0, toFrame - frame), frameRate)}`);
    markState(element, run);
  }
  return { element, refresh };
}
