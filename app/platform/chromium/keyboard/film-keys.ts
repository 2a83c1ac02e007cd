/**
 * The window managers under which films without the keyboard were tried: they come in front of other
 * windows, and others in front of them. Whether also in front of slides that fill the display while
 * somebody types in them: some keep a full screen with the keyboard above all else.
 */
const COVERS_TYPED_SLIDES: ReadonlyMap<string | undefined, boolean> = new Map([
  ['Openbox', false],
  ['KWin', false],
  ['Metacity (Marco)', false],
  ['Mutter', true],
  ['GNOME Shell', true],
]);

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
  const coversTypedSlides = COVERS_TYPED_SLIDES.get(now.manager);
  if (coversTypedSlides === undefined || now.isWorkedOn) return true;
  return now.isTypedOn && !coversTypedSlides;
}
