/*
 * Turns dialog options into kdialog command lines and reads the answer from the exit code, and for
 * files also from the printed paths. Each method only builds a call and starts nothing; the call's
 * `answer` closes over the options that it needs later. Titles, paths and filters go in unescaped
 * as arguments of their own, while the text and the labels of a box are escaped first, because
 * kdialog interprets them.
 */
import { posix } from 'node:path';
import {
  type DialogProgram,
  otherButton,
  printedPath,
  printedPaths,
  type Start,
  textOf,
} from './dialog-program';
import type { FileFilter } from './dialogs';

export const kdialog: DialogProgram = {
  open({ title, choose, filters }, start) {
    const forms = {
      file: ['--getopenfilename', pathOf(start), filterOf(filters)],
      files: [
        '--getopenfilename',
        pathOf(start),
        filterOf(filters),
        '--multiple',
        '--separate-output',
      ],
      folder: ['--getexistingdirectory', pathOf(start)],
    };
    return {
      program: 'kdialog',
      args: ['--title', title, ...forms[choose]],
      answer: (output, exitCode) => (exitCode === 0 ? printedPaths(output, choose) : null),
    };
  },

  save({ title, filters }, start) {
    return {
      program: 'kdialog',
      args: ['--title', title, '--getsavefilename', pathOf(start), filterOf(filters)],
      answer: (output, exitCode) => (exitCode === 0 ? printedPath(output) : null),
    };
  },

  box(options) {
    const { kind, title, buttons, defaultId, cancelId } = options;
    const otherId = otherButton(options, defaultId);
    const single = { info: '--msgbox', question: '--msgbox', warning: '--sorry', error: '--error' };
    const text = richText(textOf(options));
    return {
      program: 'kdialog',
      args: [
        '--title',
        title,
        ...(otherId === defaultId
          ? [single[kind], text, '--ok-label', label(buttons[defaultId])]
          : [
              // Enter presses "yes", whatever it is called.
              kind === 'question' || kind === 'info' ? '--yesno' : '--warningyesno',
              text,
              '--yes-label',
              label(buttons[defaultId]),
              '--no-label',
              label(buttons[otherId]),
            ]),
      ],
      // Exit code 0 stands for the "yes" label, which is the default button, and 1 for the other.
      // With defaultId 1 and cancelId 0, code 0 answers 1, and a code such as 2 finds nothing in
      // the pair and falls back to cancelId.
      answer: (_output, exitCode) => [defaultId, otherId][exitCode] ?? cancelId,
    };
  },
};

function pathOf({ folder, name }: Start): string {
  return posix.join(folder, name);
}

/**
 * One line per filter, such as `Tavolen Show (*.tavl *.mvane)`.
 */
function filterOf(filters: readonly FileFilter[] = []): string {
  return filters
    .map(({ name, extensions }) => `${name} (${extensions.map((one) => `*.${one}`).join(' ')})`)
    .join('\n');
}

/** The program guesses whether a text is HTML and reads backslashes; this leaves no doubt. */
function richText(text: string): string {
  // The ampersand goes first, or it would escape those of the entities added after it. `<br>` has
  // to come after the brackets, so that its own stays markup.
  const escaped = text
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('\\', '\\\\')
    .replaceAll('\n', '<br>');
  return `<qt>${escaped}</qt>`;
}

/** A single ampersand would mark a key that presses the button. */
function label(text = ''): string {
  return text.replaceAll('&', '&&');
}
