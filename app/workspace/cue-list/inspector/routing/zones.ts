import { html, render } from 'lit-html';
import {
  getVideoPlaybackMode,
  getVideoProfileForRoute,
} from '../../../../morvane-core/video/video-routes';
import { findElement } from '../../../../page/find-element';
import type { Needs } from '../../../services';
import type { Cue } from '../../../show-model';
import type { Entering } from '../enter';
import { zonesField } from '../fields/routing';

/** Shows the zones of the cue's output, while it plays in some of them alone. */
export function drawZones(
  { settings, editInProgress }: Needs<'settings' | 'editInProgress'>,
  { enter }: Entering,
  cues: readonly Cue[],
): void {
  const [cue] = cues;
  const isChosen = (one: Cue) =>
    one.type === 'Video' && getVideoPlaybackMode(one) === 'selected-zones';
  findElement('propSelectedZonesWrap').hidden = !cue || !cues.every(isChosen);
  if (!cue) return;
  const strip = findElement(zonesField.id);
  const output = getVideoProfileForRoute(settings.document.video.outputProfiles, cue.videoOutput);
  const zones = (output?.zones ?? []).map(({ id, name }, at) => ({
    id: id || `zone-${at + 1}`,
    name: name || `Zone ${at + 1}`,
  }));
  const selected: readonly string[] = JSON.parse(String(zonesField.show(cue)));
  const store = () => {
    const ticked = [...strip.querySelectorAll<HTMLInputElement>(':checked')];
    const ids = JSON.stringify(ticked.map(({ value }) => value));
    enter(zonesField, editInProgress.cues, ids);
  };
  const box = ({ id, name }: { id: string; name: string }) => html`<label>
    <input type="checkbox" .value=${id} .checked=${selected.includes(id)} @change=${store} />
    <span data-i18n-ignore>${name}</span>
  </label>`;
  render(zones.length > 0 ? zones.map(box) : 'No zones in this profile', strip);
}
