import type { VideoLayout, VideoPlay } from '../../bridge/requests/video';
import type { DeepReadonly } from '../deep-readonly';
import { defaultVideoZone } from '../settings/defaults';
import type { VideoOutputProfile } from '../settings/profiles';
import type { PicturePlace } from './layer-order';

/** Which output a cue's picture goes to, and how it stands there. */

type Output = DeepReadonly<VideoOutputProfile>;
type Outputs = readonly Output[];

/** What cues have in place of an output's name. */
const NO_OUTPUT = ['', 'auto', 'default'];

function getDefaultVideoProfile(outputs: Outputs): Output | undefined {
  return outputs.find(({ isDefault }) => isDefault) ?? outputs[0];
}

/** The default output's id, or '' when there is none. */
export function getDefaultVideoCueRoute(outputs: Outputs): string {
  return getDefaultVideoProfile(outputs)?.id ?? '';
}

/** The output that a cue names by its id, name or display; else the default one. */
export function getVideoProfileForRoute(outputs: Outputs, route: unknown): Output | undefined {
  return findNamedOutput(outputs, route) ?? getDefaultVideoProfile(outputs);
}

/**
 * Whether a cue names an output that isn't there. A cue that names none plays on the default one.
 */
export function isVideoOutputGone(outputs: Outputs, route: unknown): boolean {
  return !NO_OUTPUT.includes(plain(route)) && !findNamedOutput(outputs, route);
}

function findNamedOutput(outputs: Outputs, route: unknown): Output | undefined {
  const wanted = plain(route);
  return outputs.find((output) =>
    [output.id, output.name, output.display, output.displayId].some(
      (name) => wanted !== '' && plain(name) === wanted,
    ),
  );
}

/** What the settings and new cues call an output. */
export function nameOfVideoOutput({ name, display }: Pick<Output, 'name' | 'display'>): string {
  return name || display;
}

/** The name under which an output is found after a change that may have given it another one. */
export function followVideoOutput(route: string, before: Outputs, after: Outputs): string {
  const named = findNamedOutput(before, route);
  const next = after.find(({ id }) => id === named?.id);
  if (!named || !next) return route;
  const name = nameOfVideoOutput(next);
  return name === nameOfVideoOutput(named) ? route : name;
}

/** The id of the output that a cue names in any way; else of the default one. */
export function normalizeVideoCueRouteValue(outputs: Outputs, route: unknown): string {
  const output = getVideoProfileForRoute(outputs, route);
  if (output) return output.id;
  return NO_OUTPUT.includes(plain(route)) ? '' : String(route ?? '').trim();
}

interface VideoRouted {
  readonly videoOutput?: string;
  readonly videoPlaybackMode?: string;
  readonly selectedVideoZoneIds?: readonly string[];
  readonly videoRouting?: {
    readonly playbackMode?: string;
    readonly selectedZoneIds?: readonly string[];
  };
}

export type VideoRoute = { ok: true; output: Output } | { ok: false; error: string };

export function resolveVideoCueOutputRoute(cue: VideoRouted, outputs: Outputs): VideoRoute {
  const output = getVideoProfileForRoute(outputs, cue.videoOutput);
  if (!output) {
    return {
      ok: false,
      error: 'Video cue has no assigned output profile. Auto fallback is disabled for Phase 1.',
    };
  }
  if (output.display.trim() || output.displayId) return { ok: true, output };
  const name = output.name || output.id || 'Output';
  return { ok: false, error: `Video profile "${name}" has no assigned display.` };
}

/** The pixels of a text like "1280 x 720"; full HD for a side that it doesn't tell. */
export function parseVideoProfileResolution(text: string): { width: number; height: number } {
  const [, width, height] = text.match(/(\d+)\s*[x×]\s*(\d+)/i) ?? [];
  return { width: Number(width) || 1920, height: Number(height) || 1080 };
}

/**
 * Where pictures stand on the output. An output without zones is a single zone, as large as itself.
 */
export function videoLayoutPayloadForProfile(output: Output): VideoLayout {
  const { zones, masks, layers } = output;
  const { width, height } = parseVideoProfileResolution(output.resolution);
  const isWhole = zones.length === 0;
  return {
    width,
    height,
    zones: isWhole ? [defaultVideoZone(0, width, height)] : zones,
    masks,
    layers: isWhole ? [] : layers,
  };
}

/** Where a cue's picture stands on this output. */
export function placeOnOutput(cue: VideoRouted, output: Output): PicturePlace {
  return {
    layout: videoLayoutPayloadForProfile(output),
    playbackMode: getVideoPlaybackMode(cue),
    selectedZoneIds: ensureVideoSelectedZones(cue),
  };
}

/** How a cue's picture is laid over the zones of its output. */
export function getVideoPlaybackMode(cue: VideoRouted): VideoPlay['playbackMode'] {
  return normalizeVideoPlaybackMode(cue.videoRouting?.playbackMode || cue.videoPlaybackMode);
}

export function normalizeVideoPlaybackMode(mode: unknown): VideoPlay['playbackMode'] {
  const known = plain(mode);
  return known === 'duplicate-zones' || known === 'selected-zones' ? known : 'video-wall';
}

/** The zones that "selected-zones" plays in. */
export function ensureVideoSelectedZones(cue: VideoRouted): string[] {
  const ids: unknown = cue.videoRouting?.selectedZoneIds ?? cue.selectedVideoZoneIds;
  return Array.isArray(ids) ? ids.map(String) : [];
}

function plain(text: unknown): string {
  return String(text ?? '')
    .trim()
    .toLowerCase();
}
