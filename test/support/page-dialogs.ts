import type { DialogPage } from '../../app/bridge/operations';
import { createPageDialogs, type PageDialogs } from '../../app/main/page-dialogs';
import { type Answer, createScriptedDialogs } from '../../app/platform/dialogs';

/** As the handler of a request gets it that opens a file dialog. */
export const dialogPage = { id: 1, kind: 'workspace' } as DialogPage;

/** Dialogs that answer by themselves, in order. */
export const answerDialogs = (answers: readonly Answer[]): PageDialogs =>
  createPageDialogs(createScriptedDialogs([...answers]));
