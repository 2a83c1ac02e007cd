/** Brings the page to life, and runs what its menus offer. */
export interface Startup {
  /** Binds the page, reads the settings and opens the show that the operator chose. */
  start(): Promise<void>;
  /** Runs a menu entry by its name, like "saveAs"; does nothing for one that there isn't. */
  runMorvaneMenuAction(action: string): Promise<void>;
}
