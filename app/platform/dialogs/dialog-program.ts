import type { MessageBoxOptions, OpenDialogOptions, SaveDialogOptions } from './dialogs';

/** How a program is called to show one dialog, and how its answer is read. */
export interface DialogProgram {
  open(options: OpenDialogOptions, start: Start): Call<string[] | null>;
  save(options: SaveDialogOptions, start: Start): Call<string | null>;
  box(options: MessageBoxOptions): Call<number>;
}

/** Where a file dialog begins. */
export interface Start {
  folder: string;
  /** Empty when no file is proposed. */
  name: string;
}

/** Names and texts stand in arguments or the input, never in a script: a show may have any name. */
export interface Call<Answer> {
  program: string;
  args: readonly string[];
  input?: string;
  /** Reads what the program has printed. Zero is the exit code of a dialog that was confirmed. */
  answer(output: string, exitCode: number): Answer;
}

export function textOf({ message, detail }: MessageBoxOptions): string {
  return detail ? `${message}\n\n${detail}` : message;
}

/** The button beside `id`, or `id` itself when there is but one. */
export function otherButton({ buttons }: MessageBoxOptions, id: 0 | 1): 0 | 1 {
  return buttons.length === 1 || id === 1 ? 0 : 1;
}

/** The path that a program prints; its name may hold line breaks of its own. */
export function printedPath(output: string): string {
  return output.replace(/\n$/, '');
}

export function printedPaths(output: string, choose: OpenDialogOptions['choose']): string[] {
  return choose === 'files' ? printedPath(output).split('\n') : [printedPath(output)];
}
