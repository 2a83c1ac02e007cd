import type { TestPattern } from '../../bridge/requests/video';
import type { Scope } from '../../morvane-core/scope';

/** The test pattern on the outputs' displays. It is never on by itself, and never stored. */
export interface LivePattern {
  readonly isOn: boolean;
  switchTo(isOn: boolean): void;
  /** Brings the displays to what the outputs are now. Nothing happens while it is off. */
  follow(): void;
  /** Shows the patterns anew when one of these outputs has had none for want of a display. */
  displaysFound(outputs: readonly Pick<TestPattern, 'id'>[]): void;
}

export function createLivePattern(
  bridge: Pick<
    PageBridge,
    'showVideoTestPattern' | 'updateVideoTestPattern' | 'stopVideoTestPattern'
  >,
  read: () => readonly TestPattern[],
  windowScope: Scope,
): LivePattern {
  let isOn = false;
  /** Which output was last shown on which display; empty while nothing is shown. */
  let places = '';
  /** The outputs whose displays weren't connected then. */
  let leftOut: readonly string[] = [];
  let hasDisplayCome = false;
  let isSending = false;
  let isStale = false;

  async function send(): Promise<void> {
    const patterns = isOn ? read() : [];
    const wanted = patterns
      .map(({ id, display, displayId = '' }) => [id, 'on', displayId, display].join(' '))
      .join('\n');
    if (wanted === '' && places === '') return;
    const isElsewhere = wanted !== places || hasDisplayCome;
    hasDisplayCome = false;
    places = wanted;
    if (wanted === '') await bridge.stopVideoTestPattern();
    else if (isElsewhere) await show(patterns);
    else await bridge.updateVideoTestPattern(patterns);
  }

  async function show(patterns: readonly TestPattern[]): Promise<void> {
    const reply = await bridge.showVideoTestPattern(patterns);
    leftOut = reply.ok ? reply.results.filter(({ ok }) => !ok).map(({ id }) => id) : [];
  }

  /**
   * Sends one request at a time, and then the newest state: a drag changes it more often than a
   * display can follow.
   */
  async function bringUpToDate(): Promise<void> {
    isStale = true;
    if (isSending) return;
    isSending = true;
    while (isStale) {
      isStale = false;
      await send();
    }
    isSending = false;
  }

  windowScope.own(() => {
    isOn = false;
    bridge.stopVideoTestPattern();
  });

  return {
    get isOn() {
      return isOn;
    },
    switchTo(next) {
      isOn = next;
      bringUpToDate();
    },
    follow() {
      if (isOn) bringUpToDate();
    },
    displaysFound(outputs) {
      if (!isOn || !outputs.some(({ id }) => leftOut.includes(id))) return;
      hasDisplayCome = true;
      bringUpToDate();
    },
  };
}
