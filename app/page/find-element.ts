/**
 * An element that the page's HTML holds under this id. `IdInHtml` has the ids of all pages, as
 * `npm run check` reads them there.
 */
export function findElement(id: IdInHtml): HTMLElement;
export function findElement<Kind extends HTMLElement>(id: IdInHtml, kind: new () => Kind): Kind;
export function findElement(id: IdInHtml, kind = HTMLElement): HTMLElement {
  const element = document.getElementById(id);
  if (!(element instanceof kind)) throw new Error(`The page has no ${id}.`);
  return element;
}
