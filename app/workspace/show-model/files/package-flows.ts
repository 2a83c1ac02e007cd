import { errorText } from '../../../morvane-core/error-text';
import type { Needs } from '../../services';
import type { PackageFlows } from '..';
import { inSteps, sendInPieces } from './send-text';
import { showPayloadParts, writeCuesAhead } from './show-payload';
import type { ShowWork } from './show-work';

export function createPackageFlows(
  services: Needs<
    | 'bridge'
    | 'clock'
    | 'show'
    | 'settings'
    | 'mixer'
    | 'workspaceWindow'
    | 'editInProgress'
    | 'log'
  >,
  work: ShowWork,
): PackageFlows {
  const say = (message: string, ms: number) =>
    services.workspaceWindow.setTemporaryStatusMessage(message, ms);

  /** Big media take their time: the operator sees that the work goes on. */
  const during = <Result>(text: string, piece: Promise<Result>): Promise<Result> =>
    piece.finally(services.workspaceWindow.showWork(text));

  function failed(direction: 'export' | 'import', error?: string): false {
    say(`Package ${direction} failed`, direction === 'export' ? 3000 : 3500);
    services.log(`MVPACK ${direction} failed: ${error || 'Unknown error'}`);
    return false;
  }

  async function exportPackage(): Promise<void> {
    services.editInProgress.store();
    const outcome = await during('Preparing Tavolen package…', pack());
    if (outcome.canceled) {
      if (outcome.missingMedia?.length) say('Package export cancelled', 2500);
      return;
    }
    const { mediaCount, missingMedia, filePath } = outcome;
    say(`Package exported${counted(mediaCount, 'media')}${ifAny(missingMedia, 'missing')}`, 3500);
    services.log(`MVPACK exported: ${filePath}`);
  }

  async function pack() {
    const { bridge, clock, show } = services;
    await inSteps(clock, writeCuesAhead(show.lists));
    const projectName = show.file.name;
    const answer = await sendInPieces(showPayloadParts(services), (piece) =>
      bridge.exportMorvanePackage({ ...piece, projectName }),
    );
    if (!answer?.outcome) throw new Error('Unknown error');
    return answer.outcome;
  }

  async function importPackage(): Promise<void> {
    const agreement = await work.askToLeave('Import Tavolen Package');
    if (!agreement) return;
    const reply = await during(
      'Importing Tavolen package…',
      services.bridge.importMorvanePackage(),
    );
    if (!reply.ok) throw new Error(reply.error);
    if (reply.canceled) return;
    const source = 'mvpack-import';
    const { mediaCount, missingMedia, externalMedia, path } = reply;
    if (!(await services.show.loadProjectFromPayload(reply, { source, agreement }))) {
      // The operator keeps the open show after all, or has read what is wrong with this one.
      services.log(`MVPACK unpacked, not opened: ${path}`);
      return;
    }
    const counts = `${counted(mediaCount, 'media')}${ifAny(missingMedia, 'missing')}`;
    say(`Package imported${counts}${ifAny(externalMedia, 'external')}`, 4000);
    services.log(`MVPACK imported: ${path}`);
  }

  /** Answers whether the flow has come to its end. When it fails, the operator is told. */
  const run = (direction: 'export' | 'import', flow: Promise<void>): Promise<boolean> =>
    flow.then(
      () => true,
      (error) => failed(direction, errorText(error)),
    );

  return {
    async exportMorvanePackageFromFileMenu() {
      const command = 'exportMorvanePackage';
      await work.once(command, () => {
        // Keys that are pressed before the dialog of the export is open are meant for that dialog.
        const exporting = exportPackage().finally(services.bridge.holdKeys());
        return work.finishFirst(command, run('export', exporting));
      });
    },
    async importMorvanePackageFromFileMenu() {
      await work.once('importMorvanePackage', () => run('import', importPackage()));
    },
  };
}

const counted = (count: number, what: string) => ` • ${count} ${what}`;
const ifAny = (list: readonly unknown[], what: string) =>
  list.length > 0 ? counted(list.length, what) : '';
