/** Where looping media stands when a clock that knows of no loop has come to this second. */
export function placeInLoop(
  seconds: number,
  { loopIn, loopOut }: { readonly loopIn: number; readonly loopOut: number },
): number {
  return seconds < loopOut ? seconds : loopIn + ((seconds - loopIn) % (loopOut - loopIn));
}
