/**
 * The window managers that leave the keyboard where it is when a window comes that takes none, and yet
 * have it in front of others and others in front of it. `inFrontOf`: those that it can cover. Where a
 * full screen with the keyboard lies above all else, slides in which somebody types would stay there.
 */
const HEED_IT: Readonly<Record<string, { inFrontOf: 'all' | 'all but typed full screens' }>> = {
  Openbox: { inFrontOf: 'all but typed full screens' },
  KWin: { inFrontOf: 'all but typed full screens' },
  'Metacity (Marco)': { inFrontOf: 'all but typed full screens' },
  Mutter: { inFrontOf: 'all' },
  'GNOME Shell': { inFrontOf: 'all' },
};

/**
 * Whether a film's window takes the keyboard. None needs it, and what is typed stays where it is typed
 * when none has it. But where the operator works, it may be all that can be seen: there it has to lie
 * above panels, which only a window with the keyboard does, and passes its keys on.
 */
export function filmTakesKeys(now: {
  /** The name of the window manager, if it tells. */
  manager: string | undefined;
  /** A window of the operator is on the film's display. */
  isWorkedOn: boolean;
  /** Another program fills that display, and has the keyboard. */
  isTypedOn: boolean;
}): boolean {
  const heeds = HEED_IT[now.manager ?? ''];
  if (!heeds || now.isWorkedOn) return true;
  return now.isTypedOn && heeds.inFrontOf !== 'all';
}
