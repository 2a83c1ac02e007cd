/*
 * Puts the show service together: the functions for editing, lists, transfer, files and recovery
 * are added to the object that holds the model.
 */
import type { Needs } from '../services';
import type { Show } from '.';
import { createCueEditing } from './editing/edit-cues';
import { createShowModel } from './editing/show-model';
import { createCloseFlows } from './files/close-flows';
import { createPackageFlows } from './files/package-flows';
import { createShowFlows } from './files/show-flows';
import { createShowWork } from './files/show-work';
import { createCueListEditing } from './lists/cue-lists';
import { createCueTransfer } from './lists/transfer-cues';
import { createRecovery } from './recovery/recovery';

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
    | 'workspaceWindow'
    | 'editInProgress'
  >,
): Show {
  const model = createShowModel(services);
  // One object shared by recovery and the show, close and package flows.
  const work = createShowWork(services);
  // `startRecovery` becomes part of the show; the other functions of recovery go to the show and
  // close flows alone.
  const { startRecovery, ...snapshots } = createRecovery(services, work);
  // Adds to `model` itself, so getters it has stay live. A getter in a later argument would be
  // read once and kept as a plain value.
  return Object.assign(
    model,
    createCueEditing(services),
    createCueListEditing(services),
    createCueTransfer(services),
    createShowFlows(services, work, snapshots),
    createCloseFlows(services, work, snapshots),
    createPackageFlows(services, work),
    { startRecovery },
  );
}
