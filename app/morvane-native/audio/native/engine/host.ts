/**
 * What the mixer needs of the application. Some systems let it play only through a hidden page of the
 * desktop's browser, which this folder doesn't know. So the main process hands it a way to open that,
 * once, as soon as the desktop runs.
 */
export interface AudioHost {
  /** The application's own command line: `--audio-capture[=FILE]` and `--audio-capture-outputs=N`. */
  args: readonly string[];
  /** The page plays even where a sound server answers. Tests ask for that. */
  throughPage: boolean;
  /**
   * Opens the page that plays sound. `beforePage` is a function expression, run before the page's
   * first script. It is asked for again whenever the page has gone.
   */
  openOutputPage(beforePage: string): Promise<OutputPage>;
  /** The sound server has started anew, which whoever else plays may not have noticed. */
  onServerBack(): void;
}

export interface OutputPage {
  /** Resolves when the page has closed or crashed. */
  readonly closed: Promise<void>;
  close(): Promise<void>;
}
