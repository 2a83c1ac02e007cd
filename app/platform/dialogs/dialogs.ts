/**
 * The desktop's own dialogs. A dismissed file dialog answers null, a dismissed box its `cancelId`. The
 * `signal` of each takes it away again; it then counts as dismissed.
 */
export interface Dialogs {
  showOpenDialog(options: OpenDialogOptions): Promise<string[] | null>;
  /**
   * The operator has agreed to replace a file at exactly this path. Whoever changes it, such as by
   * an extension, has to ask again.
   */
  showSaveDialog(options: SaveDialogOptions): Promise<string | null>;
  /** Answers the index of the button. */
  showMessageBox(options: MessageBoxOptions): Promise<number>;
}

export interface FileFilter {
  name: string;
  /** Without the dot, such as `tavl`. */
  extensions: readonly string[];
}

export interface OpenDialogOptions {
  title: string;
  /** A file, or a folder to choose in; else the folder of the last choice. */
  defaultPath?: string;
  choose: 'file' | 'files' | 'folder';
  filters?: readonly FileFilter[];
  signal?: AbortSignal;
}

export interface SaveDialogOptions {
  title: string;
  defaultPath?: string;
  filters?: readonly FileFilter[];
  signal?: AbortSignal;
}

export interface MessageBoxOptions {
  kind: 'info' | 'warning' | 'error' | 'question';
  title: string;
  message: string;
  detail?: string;
  /** From left to right. */
  buttons: readonly [string] | readonly [string, string];
  /** The button that Enter presses. */
  defaultId: 0 | 1;
  cancelId: 0 | 1;
  signal?: AbortSignal;
}
