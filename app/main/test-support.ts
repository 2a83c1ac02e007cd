import { readFileSync } from 'node:fs';
import { isRecord } from '../morvane-core/settings/stored-values';
import type { VirtualDisplay } from '../platform/chromium';
import type { Answer } from '../platform/dialogs';
import type { Rect } from '../platform/platform';

/**
 * What the end-to-end tests set up before they start the application. With it the browser opens a
 * debugging port, and native dialogs answer by themselves.
 */
export interface TestSupport {
  /** The user-data folder itself. */
  userData: string;
  /** On these the browser runs headless; else it takes the screen of its environment. */
  displays?: readonly VirtualDisplay[];
  /**
   * The answers to native dialogs, in order; when none is left, a dialog counts as dismissed.
   * "native" has the desktop's own shown.
   */
  dialogs: readonly Answer[] | 'native';
  /** The workspace offers what isn't ready for a show yet. */
  preRelease?: boolean;
  /** Sound plays as on systems without a sound server that we speak to. */
  soundThroughPage?: boolean;
}

const SWITCH = '--test-support=';

/** Reads the file that the switch names; null without the switch. Throws when the file is unfit. */
export function readTestSupport(args: readonly string[]): TestSupport | null {
  const file = args.find((arg) => arg.startsWith(SWITCH))?.slice(SWITCH.length);
  if (file === undefined) return null;

  const content: unknown = JSON.parse(readFileSync(file, 'utf8'));
  if (!isTestSupport(content)) throw new Error(`Not a test support file: ${file}`);
  return content;
}

function isTestSupport(value: unknown): value is TestSupport {
  return (
    isRecord(value) &&
    typeof value.userData === 'string' &&
    value.userData !== '' &&
    (value.displays === undefined ||
      (isListOf(value.displays, isDisplay) && value.displays.length > 0)) &&
    (value.dialogs === 'native' || isListOf(value.dialogs, isAnswer)) &&
    ['boolean', 'undefined'].includes(typeof value.preRelease) &&
    ['boolean', 'undefined'].includes(typeof value.soundThroughPage)
  );
}

function isDisplay(value: unknown): value is VirtualDisplay {
  return isRect(value) && (!('workArea' in value) || isRect(value.workArea));
}

function isRect(value: unknown): value is Rect {
  return (
    isRecord(value) &&
    [value.x, value.y, value.width, value.height].every((side) => Number.isInteger(side))
  );
}

function isAnswer(value: unknown): value is Answer {
  if (!isRecord(value)) return isChoice(value);
  return isChoice(value.answer) && typeof value.afterMs === 'number';
}

function isChoice(value: unknown): value is string | string[] | number | null {
  return (
    value === null ||
    typeof value === 'string' ||
    typeof value === 'number' ||
    isListOf(value, (path) => typeof path === 'string')
  );
}

function isListOf<Item>(value: unknown, isItem: (item: unknown) => item is Item): value is Item[] {
  return Array.isArray(value) && value.every(isItem);
}
