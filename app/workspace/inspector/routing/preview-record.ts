import { ROUTING_PREVIEW } from '../../../morvane-core/video/routing-preview';
import {
  ensureVideoSelectedZones,
  getVideoPlaybackMode,
  normalizeVideoCueRouteValue,
} from '../../../morvane-core/video/video-routes';
import type { Needs } from '../../services';
import type { Cue } from '../../show-model';

/** Lets the settings window show how the selected Video cue stands on its output. */
export function notifySettingsVideoPreview({ settings }: Needs<'settings'>, cue: Cue): void {
  if (cue.type !== 'Video') return;
  const output = normalizeVideoCueRouteValue(
    settings.document.video.outputProfiles,
    cue.videoOutput,
  );
  const record = JSON.stringify({
    cueId: cue.id,
    cueNumber: cue.number,
    outputProfileId: output,
    outputId: output,
    playbackMode: getVideoPlaybackMode(cue),
    selectedZoneIds: ensureVideoSelectedZones(cue),
  });
  try {
    if (localStorage.getItem(ROUTING_PREVIEW) !== record)
      localStorage.setItem(ROUTING_PREVIEW, record);
  } catch {
    // When the record can't be written, the settings window shows the output without the cue.
  }
}
