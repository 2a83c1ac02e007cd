import { errorText } from '../../../morvane-core/error-text';
import type { Needs } from '../../services';
import { applyProjectProfileSnapshot, type ProfileNeeds } from './apply-profiles';
import type { ReadShow } from './read-show';
import type { ShowFile } from './show-file';

export type ReplaceNeeds = ProfileNeeds & Needs<'show' | 'playback' | 'log'>;

export interface HowToReplace extends Pick<ShowFile, 'path' | 'saved'> {
  /** For the diagnostic log: why playback stops, and where the new devices come from. */
  reason: string;
  source: string;
  /** Pictures stay on the outputs. */
  closeVideo?: false;
}

/**
 * Puts a show in the place of the open one: stops all that runs, then changes everything in one
 * step. When that fails, the open show is as it was. `stored` resolves when the settings file has
 * the show's devices, too.
 */
export async function replaceShow(
  services: ReplaceNeeds,
  { lists, settings: devices }: ReadShow,
  { path, saved, reason, source, closeVideo }: HowToReplace,
): Promise<{ stored: Promise<void> }> {
  const { show, settings } = services;
  // The settings could not be read at the start. Perhaps they can by now, so that the show's
  // devices can be stored with them.
  if (!settings.stored) await settings.loadRuntimeSettings();
  try {
    await stopShow(services, reason, { closeVideo });
    show.edit({ unsaved: false }, (write) => {
      show.replaceCueLists(lists);
      write.file({ path, replacing: false });
    });
  } catch (error) {
    keepShow(services);
    throw error;
  }
  const stored = applyProjectProfileSnapshot(services, devices, source);
  show.edit({ unsaved: false }, (write) => write.file({ saved }));
  prepareFirstCues(services);
  return { stored };
}

/** Stops all that runs. No cue can start until another show is open or `keepShow` is called. */
export async function stopShow(
  { show, playback, transport, mixer }: Needs<'show' | 'playback' | 'transport' | 'mixer'>,
  reason: string,
  how?: { closeVideo?: false },
): Promise<void> {
  show.edit({ unsaved: false }, (write) => write.file({ replacing: true }));
  await playback.shutdown(reason, { ...how, skipPreparationReschedule: true });
  await transport.releaseAllNativeAudioPreparations(reason);
  mixer.clearRuntimeCueOverrides(reason);
}

/** The show that was stopped stays open after all. */
export function keepShow(services: Needs<'show' | 'transport' | 'log'>): void {
  services.show.edit({ unsaved: false }, (write) => write.file({ replacing: false }));
  prepareFirstCues(services);
}

/** Readies what GO plays first. Takes long where media lie on a slow drive; never rejects. */
async function prepareFirstCues({ transport, log }: Needs<'transport' | 'log'>) {
  try {
    await transport.initializeNativeAudioPreparationAfterProjectLoad();
  } catch (error) {
    log(`The first cues could not be prepared: ${errorText(error)}`);
  }
}
