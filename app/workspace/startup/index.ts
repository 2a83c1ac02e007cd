/** Brings the page to life. */
export interface Startup {
  /** Binds the page, reads the settings and opens the show that the operator chose. */
  start(): Promise<void>;
}
