import { createGate, type Gate } from '../../../morvane-core/gate';
import { createQueue } from '../../../morvane-core/queue';
import { within } from '../../../morvane-core/within';
import { confirmTrace } from '../../confirm-trace';
import { type Agreement, findStakes, type WayOut } from '../../question';
import type { Needs } from '../../services';

/**
 * What is done with the open show as a whole happens one piece after the other: saving, replacing,
 * closing. Questions and file dialogs hold nothing up.
 */
export interface ShowWork {
  inTurn<Result>(piece: () => Promise<Result>): Promise<Result>;
  /**
   * Runs a command, called like the request that opens its file dialog. That may lie forgotten behind
   * the window: given again, the command closes it and begins anew. While the first one asks something
   * in the page, or works, the second is dropped. Whichever of both comes to nothing answers `undefined`.
   */
  once<Answer>(
    command: string,
    run: () => Promise<Answer | null>,
  ): Promise<Answer | null | undefined>;
  /**
   * What ends the workspace waits for this piece of a command before it asks, since the piece would end
   * with it. The workspace stays open when the piece answers that it has failed.
   */
  finishFirst(command: string, piece: Promise<boolean>): Promise<boolean>;
  /** To be called after each save. When it has failed, what waits to end the show is given up. */
  noteSave(hasFailed: boolean): void;
  /** To be called with the time at which the operator has chosen another show. */
  chose(chosenAt: number): void;
  /**
   * What the operator has done since this time that keeps an older request from ending the open
   * show; null when nothing does.
   */
  overtakenBy(askedAt: number): string | null;
  /** Asks before unsaved changes are lost or cues stop. Null when the operator keeps them. */
  askToLeave(way: WayOut): Promise<Agreement | null>;
  /**
   * Runs, in its turn, what ends the open show. Asks again when the show was changed since, or cues
   * were started.
   */
  leave(agreement: Agreement | null, piece: () => Promise<boolean>): Promise<boolean>;
}

/** A command that is under way. */
interface Given {
  isGivenAgain: boolean;
  readonly end: Gate;
}

const LONGEST_HOLD_MS = 1000;
/** How long the status bar says that a save has failed. Until then the operator may not have read it. */
export const FAILURE_SHOWN_MS = 3500;

export function createShowWork(
  services: Needs<
    | 'bridge'
    | 'clock'
    | 'log'
    | 'settings'
    | 'show'
    | 'playback'
    | 'workspaceWindow'
    | 'editInProgress'
  >,
): ShowWork {
  const queue = createQueue();
  const given = new Map<string, Given>();
  const unfinished = new Map<string, Promise<unknown>>();
  let lastFailedPackage = 0;
  let lastFailedSave = Number.NEGATIVE_INFINITY;
  let lastChosen = 0;
  const isRunning = () => services.playback.activeCues().length > 0;

  function overtakenBy(askedAt: number): string | null {
    if (lastChosen > askedAt) return 'another show was asked for';
    return services.playback.lastStart() > askedAt ? 'a cue was started' : null;
  }

  /** Whether the open show may still end, as was asked for. The log says why not. */
  function mayEnd({ way, askedAt }: Pick<Agreement, 'way' | 'askedAt'>, hindrance: string | null) {
    // With the question about unsaved changes switched off, nothing else tells that they would be lost.
    const { closeUnsavedProject: isAsked } = services.settings.document.confirmations;
    const knownAt = lastFailedSave + (isAsked ? 0 : FAILURE_SHOWN_MS);
    const reason = knownAt > askedAt ? 'the save has failed' : hindrance;
    if (reason) services.log(`${way}: given up, since ${reason} meanwhile.`);
    return reason === null;
  }

  /**
   * Waits for what would end with the workspace, and answers what hinders the end by then. A package
   * may take many minutes: when the operator runs a show by then, that would end in the next silence,
   * or a question would take the next GO.
   */
  async function finishAll(askedAt: number): Promise<string | null> {
    // A piece that still waits for its dialog might do so for ever, with that behind the window.
    for (const command of unfinished.keys()) {
      await services.bridge.closeFileDialog(command, 'leaving');
    }
    await Promise.all(unfinished.values());
    return lastFailedPackage > askedAt ? 'the package has failed' : overtakenBy(askedAt);
  }

  /** Ends a command that waits for its file dialog, since it was given again; answers whether it does. */
  async function endDialog(command: string, first: Given): Promise<boolean> {
    if (!(await services.bridge.closeFileDialog(command, 'given again'))) return false;
    first.isGivenAgain = true;
    await first.end.opened;
    return true;
  }

  async function askToLeave(way: WayOut, agreed?: Agreement): Promise<Agreement | null> {
    const askedAt = services.clock.now();
    // What is being saved is no change to ask about. Keys that are pressed until then are meant for
    // the question.
    const saved = queue(async () => {});
    // A silent drive holds a save up for longer, and GO must not wait for that.
    within(services.clock, LONGEST_HOLD_MS, saved).finally(services.bridge.holdKeys());
    await saved;
    const endsWorkspace = way === 'Exit' || way === 'Close Project';
    if (!mayEnd({ way, askedAt }, endsWorkspace ? await finishAll(askedAt) : null)) return null;
    services.editInProgress.store();
    const ranBefore = isRunning();
    const mayLeave = await services.workspaceWindow.confirm({ action: 'leave', way, agreed });
    confirmTrace(`${way} confirmation result`, mayLeave);
    // A text went on being written below the question.
    services.editInProgress.store();
    if (!mayLeave) return null;
    const { changes } = services.show.file;
    return { way, askedAt, changes, stopsCues: ranBefore && isRunning() };
  }

  return {
    inTurn: queue,

    async once(command, run) {
      const first = given.get(command);
      if (first) {
        // What is typed until the next dialog is open is meant for that.
        const isEnded = await endDialog(command, first).finally(services.bridge.holdKeys());
        if (!isEnded) return undefined;
      }
      const own = { isGivenAgain: false, end: createGate() };
      given.set(command, own);
      try {
        const answer = await run();
        return own.isGivenAgain ? undefined : answer;
      } finally {
        given.delete(command);
        own.end.open();
      }
    },

    async finishFirst(command, piece) {
      const noted = piece.then((isDone) => {
        if (!isDone) lastFailedPackage = services.clock.now();
        unfinished.delete(command);
        return isDone;
      });
      unfinished.set(command, noted);
      return noted;
    },

    noteSave(hasFailed) {
      lastFailedSave = hasFailed ? services.clock.now() : Number.NEGATIVE_INFINITY;
    },

    chose(chosenAt) {
      lastChosen = chosenAt;
    },

    overtakenBy,

    askToLeave: (way) => askToLeave(way),

    async leave(agreement, piece) {
      let agreed = agreement;
      while (agreed) {
        const latest = agreed;
        const done = await queue(async () => {
          if (!mayEnd(latest, null)) return { result: false };
          // A long import or a file dialog may lie between the question and this moment.
          services.editInProgress.store();
          const { show, playback } = services;
          const { isUnsaved, runningCount } = findStakes(show.file, playback.activeCues(), latest);
          return isUnsaved || runningCount > 0 ? null : { result: await piece() };
        });
        if (done) return done.result;
        agreed = await askToLeave(latest.way, latest);
      }
      return false;
    },
  };
}
