import type { Dialogs } from '../platform/dialogs';

/**
 * Takes every error that nobody caught. During the start one ends the application, and the
 * operator is told, who may have no console. Once `carryOn` is called, a show may run, and no
 * mistake of ours may end it.
 */
export function takeUnexpectedErrors(dialogs: Pick<Dialogs, 'showMessageBox'>): {
  carryOn(): void;
} {
  let starting = true;

  process.on('uncaughtException', async (error) => {
    console.error('[Tavolen] unexpected error', error);
    if (!starting) return;
    starting = false;
    await dialogs
      .showMessageBox({
        kind: 'error',
        title: 'Tavolen',
        message: 'Tavolen could not start.',
        detail: error.message,
        buttons: ['OK'],
        defaultId: 0,
        cancelId: 0,
      })
      // Without a program that shows the box, the console has to do.
      .finally(() => process.exit(1));
  });

  return {
    carryOn() {
      starting = false;
    },
  };
}
