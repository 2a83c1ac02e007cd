/** Windows that take no keys: the window manager never gives them the keyboard, whatever happens. */
export interface KeylessWindows {
  /** The name of the window manager. Undefined when there is none, or it doesn't say. */
  findManager(): Promise<string | undefined>;
  /** From now on the window takes keys, or none. Then no task bar and no Alt+Tab offers it either. */
  setTakesKeys(id: number, takesKeys: boolean): Promise<void>;
  /** Brings a window that takes none in front of all others, also of that in which somebody types. */
  raise(id: number): Promise<void>;
}
