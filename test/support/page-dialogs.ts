import type { DialogPage } from '../../app/bridge/operations';
import { createPageDialogs, type PageDialogs } from '../../app/main/page-dialogs';
import { createSystemClock } from '../../app/morvane-core/clock';
import { type Answer, createScriptedDialogs } from '../../app/platform/dialogs';

/** As the handler of a request gets it that opens a file dialog. */
export const dialogPage: DialogPage = { id: 1, kind: 'workspace', request: 'showSaveDialog' };

/** Dialogs that answer by themselves, in order. */
export const answerDialogs = (answers: readonly Answer[]): PageDialogs =>
  createPageDialogs(createScriptedDialogs([...answers]), createSystemClock());
