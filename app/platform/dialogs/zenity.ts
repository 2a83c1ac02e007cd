/*
 * Turns each request for a dialog into a zenity command line, paired with a function that reads
 * the result once the program has ended. Both file dialogs get their arguments from one builder
 * and add their own reading of the printed paths, while the message box goes by the exit code
 * alone. Nothing is started here; that is left to whoever receives the call.
 */
import { posix } from 'node:path';
import {
  type Call,
  type DialogProgram,
  otherButton,
  printedPath,
  printedPaths,
  type Start,
  textOf,
} from './dialog-program';
import type { FileFilter } from './dialogs';

export const zenity: DialogProgram = {
  open({ title, choose, filters }, start) {
    // Zenity's own separator is a vertical bar, which a file name may contain, so several paths
    // come on lines of their own.
    const forms = { file: [], files: ['--multiple', '--separator=\n'], folder: ['--directory'] };
    return {
      ...fileSelection(title, forms[choose], start, filters),
      answer: (output, exitCode) => (exitCode === 0 ? printedPaths(output, choose) : null),
    };
  },

  save({ title, filters }, start) {
    return {
      ...fileSelection(title, ['--save', '--confirm-overwrite'], start, filters),
      answer: (output, exitCode) => (exitCode === 0 ? printedPath(output) : null),
    };
  },

  box(options) {
    const { kind, title, buttons, defaultId, cancelId } = options;
    const confirmId = otherButton(options, cancelId);
    // Zenity's question has two buttons, so a question with a single one goes out as `--info`.
    // With two buttons the form is `--question`, whatever the kind.
    const form =
      confirmId === cancelId
        ? [kind === 'question' ? '--info' : `--${kind}`]
        : [
            '--question',
            `--cancel-label=${label(buttons[cancelId])}`,
            ...(defaultId === cancelId ? ['--default-cancel'] : []),
          ];
    return {
      program: 'zenity',
      args: [
        ...form,
        `--ok-label=${label(buttons[confirmId])}`,
        `--title=${title}`,
        '--no-markup',
        `--text=${textOf(options)}`,
      ],
      // With `confirmId` 0 and `cancelId` 1, exit code 0 answers 0, and any other end, such as
      // Escape, answers 1.
      answer: (_output, exitCode) => (exitCode === 0 ? confirmId : cancelId),
    };
  },
};

function fileSelection(
  title: string,
  form: readonly string[],
  { folder, name }: Start,
  filters: readonly FileFilter[] = [],
): Omit<Call<never>, 'answer'> {
  return {
    program: 'zenity',
    args: [
      '--file-selection',
      `--title=${title}`,
      ...form,
      // A folder without a slash at its end would be selected, not opened.
      `--filename=${posix.join(folder, '/', name)}`,
      ...filters.map(({ name, extensions }) => `--file-filter=${name} | ${patterns(extensions)}`),
    ],
  };
}

/** Letter case counts in a pattern, and names end in ".wav", ".WAV" and ".Wav". */
function patterns(extensions: readonly string[]): string {
  const inAnyCase = (letter: string) => `[${letter}${letter.toUpperCase()}]`;
  // `wav` becomes `*.[wW][aA][vV]` and `mp3` becomes `*.[mM][pP]3`: digits and capitals stay as
  // they are.
  return extensions.map((one) => `*.${one.replace(/[a-z]/g, inAnyCase)}`).join(' ');
}

/** A single underscore would mark a key that presses the button. */
function label(text = ''): string {
  return text.replaceAll('_', '__');
}
