/** An element that the page's HTML holds under this id. */
export function findElement(id: string): HTMLElement;
export function findElement<Kind extends HTMLElement>(id: string, kind: new () => Kind): Kind;
export function findElement(id: string, kind = HTMLElement): HTMLElement {
  const element = document.getElementById(id);
  if (!(element instanceof kind)) throw new Error(`The page has no ${id}.`);
  return element;
}
