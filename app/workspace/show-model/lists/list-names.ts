import type { CueList } from '../show';
import { getNextNumber } from './numbering';

type Named = Pick<CueList, 'name'>;

/** An id that none of these lists has. */
export function newListId(ids: readonly string[]): string {
  return `cl_${getNextNumber(['1', ...ids])}`;
}

/** "Cue List 2", or the next that is free. */
export function newListName(lists: readonly Named[]): string {
  return numberedName('Cue List', lists);
}

/** This name, with a number when another list has it already. */
export function uniqueName(name: string, lists: readonly Named[]): string {
  return namesOf(lists).has(normalName(name)) ? numberedName(name, lists) : name;
}

/** What the operator typed as a name, on one line. */
export function tidyListName(text: string): string {
  return text.replace(/[\r\n\t]+/g, ' ').trim();
}

function numberedName(name: string, lists: readonly Named[]): string {
  const taken = namesOf(lists);
  let number = 2;
  while (taken.has(normalName(`${name} ${number}`))) number += 1;
  return `${name} ${number}`;
}

function namesOf(lists: readonly Named[]): ReadonlySet<string> {
  return new Set(lists.map(({ name }) => normalName(name)));
}

function normalName(name: string): string {
  return name.trim().toLowerCase();
}
