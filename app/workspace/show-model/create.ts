import type { Needs } from '../services';
import type { Show } from '.';
import { createCueEditing } from './editing/edit-cues';
import { createShowModel } from './editing/show-model';
import { createCloseFlows } from './files/close-flows';
import { createPackageFlows } from './files/package-flows';
import { createRecovery } from './files/recovery';
import { createShowFlows } from './files/show-flows';
import { createShowWork } from './files/show-work';
import { keepStoredCopy } from './files/stored-copy';
import { createCueListEditing } from './lists/cue-lists';
import { createCueTransfer } from './lists/transfer-cues';

export function createShow(
  services: Needs<
    | 'bridge'
    | 'clock'
    | 'log'
    | 'watchdogLog'
    | 'settings'
    | 'show'
    | 'playback'
    | 'transport'
    | 'mixer'
    | 'video'
    | 'control'
    | 'cueList'
    | 'editInProgress'
  >,
): Show {
  const model = createShowModel(services);
  if (globalThis.document) keepStoredCopy(model, services.clock, document);
  const work = createShowWork(services);
  const recovery = createRecovery(services, work);
  return Object.assign(
    model,
    createCueEditing(services),
    createCueListEditing(services),
    createCueTransfer(services),
    createShowFlows(services, work, recovery),
    createCloseFlows(services, work, recovery),
    createPackageFlows(services, work),
    recovery,
  );
}
