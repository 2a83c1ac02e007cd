/** Windows that take no keys: the window manager never gives them the keyboard, whatever happens. */
export interface KeylessWindows {
  /** The name of the window manager. Undefined when there is none, or it doesn't say. */
  findManager(): Promise<string | undefined>;
  /** Hears of each new window, mostly before it is shown. Returns the end of it. */
  onNew(listener: (window: NewWindow) => void): () => void;
  /** From now on the window takes keys, or none. */
  setTakesKeys(id: number, takesKeys: boolean): Promise<void>;
  /** Brings a window that takes none in front of all others, also of that in which somebody types. */
  raise(id: number): Promise<void>;
}

export interface NewWindow {
  readonly id: number;
  /** That of the program that opens it. */
  readonly processId: number;
  /** What the program calls windows of this kind. */
  readonly role: string;
}
