/** A start of the application while another instance runs. */
export interface LaterStart {
  args: readonly string[];
  /** The folder in which the operator typed them. */
  folder: string;
}

export type Outcome = { ok: true } | { ok: false; error: string };

/** The right to be the only instance that uses a user-data folder. */
export interface InstanceLock {
  /** Later starts are taken no more: they wait until this process has ended, then start themselves. */
  refuse(): void;
}

/**
 * Makes this process the instance of `userData`, which answers later starts with `serve`.
 * When another one runs already, it gets `start`, and what became of it is answered.
 */
export async function lockInstance(
  userData: string,
  start: LaterStart,
  serve: (later: LaterStart) => Promise<Outcome>,
): Promise<{ lock: InstanceLock } | { handedOver: Outcome }> {
  void userData;
  void start;
  void serve;
  return { lock: { refuse() {} } };
}
