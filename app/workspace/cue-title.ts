import { html } from 'lit-html';
import type { Cue } from './show-model';

/** The number of a cue has at least two digits where it stands before the name. */
export const getTitleNumber = ({ number }: Cue) => (number ? number.padStart(2, '0') : '--');

const getTitleName = ({ name }: Cue) => name || 'Untitled Cue';

/** "07 - Rain". */
export const getTitle = (cue: Cue) => `${getTitleNumber(cue)} - ${getTitleName(cue)}`;

/** The same for an element of the class `cue-title`, in which a name may be cut off. */
export const drawTitle = (cue: Cue) =>
  html`<bdi>${getTitleNumber(cue)}</bdi> - <bdi>${getTitleName(cue)}</bdi>`;
