import { isRecord, numberOf } from '../../../morvane-core/settings/stored-values';
import {
  extractProjectSettingsFromShowObject,
  type ProjectSettings,
  readProjectSettings,
} from '../../../morvane-core/shows/project-profiles';
import { extractCuesFromShowObject, parseShow } from '../../../morvane-core/shows/show-document';
import { readMixerOutputRoute } from '../cue/cue-sound';
import { type ReadCueLists, readCueLists } from '../lists/stored-lists';

/** A show as it was read, ready to take the place of the open one. */
export interface ReadShow {
  lists: ReadCueLists;
  settings: ProjectSettings;
}

/** Reads the text of a show file of any version. Throws for what is no show. */
export function readShow(text: string): ReadShow {
  const document = parseShow(text);
  const settings = readProjectSettings(extractProjectSettingsFromShowObject(document));
  const lists = readCueLists(withRoutingOfEachCue(document), {
    audioOutputs: settings.audio.outputProfiles,
    midi: settings.control.midi.profiles,
  });
  return { lists, settings };
}

/** The show that "New Project" opens. */
export function emptyShow(): ReadShow {
  return readShow('[]');
}

/**
 * Old shows have one routing table for all of their cues. Gives it to each of them. An output
 * without sources is silent there.
 */
function withRoutingOfEachCue(document: unknown): unknown {
  if (!isRecord(document) || !Array.isArray(document.mixerRouting)) return document;
  const hasLists = Array.isArray(document.cuelists) && document.cuelists.some(isRecord);
  if (hasLists) return document;
  const routes = document.mixerRouting
    .filter(isRecord)
    .map((row) => readMixerOutputRoute(row, numberOf(row.output, 1, 1), { left: '0', right: '0' }));
  const cues = extractCuesFromShowObject(document)?.map((cue) =>
    isRecord(cue) && !Array.isArray(cue.mixerOutputRouting)
      ? { ...cue, mixerOutputRouting: routes }
      : cue,
  );
  return { ...document, cues };
}
