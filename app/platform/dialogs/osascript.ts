/*
 * Shows the dialogs of macOS through one fixed script, which osascript runs with a JSON text as
 * its argument. That text names the command to call, its options and, for a box, the message; the
 * script prints JSON back, `null` when dismissed. The exit code isn't looked at: output that isn't
 * JSON makes JSON.parse throw a SyntaxError, which the runner of the call reports as a failure.
 */
import { type Call, type DialogProgram, textOf } from './dialog-program';
import type { FileFilter } from './dialogs';

/** A dismissed dialog is an error of its own number to the system. */
const script = `
function run([text]) {
  const { show, message, options } = JSON.parse(text);
  const app = Application.currentApplication();
  app.includeStandardAdditions = true;
  app.activate();
  try {
    if (show === 'displayDialog') {
      return JSON.stringify(app.displayDialog(message, options).buttonReturned);
    }
    options.defaultLocation = Path(options.defaultLocation);
    return JSON.stringify([].concat(app[show](options)).map(String));
  } catch (error) {
    if (error.errorNumber !== -128) throw error;
    return 'null';
  }
}`;

export const osascript: DialogProgram = {
  open({ title, choose, filters }, { folder }) {
    const options = { withPrompt: title, defaultLocation: folder };
    return choose === 'folder'
      ? call('chooseFolder', options, readPaths)
      : call(
          'chooseFile',
          {
            ...options,
            ofType: extensionsOf(filters),
            multipleSelectionsAllowed: choose === 'files',
          },
          readPaths,
        );
  },

  // An empty name becomes undefined, which JSON.stringify leaves out, so the dialog gets no
  // defaultName at all. The script wraps even a single path in an array, hence the first element.
  save: ({ title }, { folder, name }) =>
    call(
      'chooseFileName',
      { withPrompt: title, defaultLocation: folder, defaultName: name || undefined },
      (output) => readPaths(output)?.[0] ?? null,
    ),

  box(options) {
    const { kind, title, buttons, defaultId, cancelId } = options;
    const icons = { info: 'note', question: 'note', warning: 'caution', error: 'stop' };
    // Buttons count from 1 here, so defaultId 0 is sent as 1.
    return call(
      'displayDialog',
      {
        withTitle: title,
        withIcon: icons[kind],
        buttons,
        defaultButton: defaultId + 1,
        cancelButton: buttons.length > 1 ? cancelId + 1 : undefined,
      },
      (output) => {
        // The script prints the label, not the index. The cancel button raises the error that
        // prints `null`, which is no label, so -1 turns into cancelId.
        const pressed = buttons.indexOf(JSON.parse(output));
        return pressed === -1 ? cancelId : pressed;
      },
      textOf(options),
    );
  },
};

function call<Answer>(
  show: string,
  options: object,
  answer: (output: string) => Answer,
  message?: string,
): Call<Answer> {
  const given = JSON.stringify({ show, message, options });
  return { program: 'osascript', args: ['-l', 'JavaScript', '-e', script, given], answer };
}

function readPaths(output: string): string[] | null {
  return JSON.parse(output);
}

function extensionsOf(filters?: readonly FileFilter[]): string[] | undefined {
  return filters?.flatMap(({ extensions }) => extensions);
}
