import { openOverlay } from '../page/overlays';
import { drawRows, showError } from './messages';
import type { PageNeeds } from './settings-page';

/**
 * Has the operator choose an installer and starts it, which ends the application. Nothing is
 * started when the settings can't be saved, or when the operator keeps the open show.
 */
export async function installUpdate({
  bridge,
  save,
}: Pick<PageNeeds, 'bridge' | 'save'>): Promise<void> {
  const chosen = await bridge.openUpdateInstaller();
  if (!chosen.ok) {
    if (!chosen.canceled) {
      await showError(
        'Invalid Update Installer',
        chosen.error || 'The selected file is not a valid Tavolen or legacy Morvane installer.',
      );
    }
    return;
  }

  const { filePath, currentVersion, newVersion, isOlder } = chosen;
  const isWanted = await openOverlay({
    variant: isOlder ? 'warning' : 'info',
    title: isOlder ? 'Older Installer Selected' : 'Tavolen Update Ready',
    message: isOlder
      ? 'This installer appears older than the current Tavolen version.'
      : 'Tavolen will save settings, close the app, and launch the Windows installer.',
    content: drawRows([
      ['Current Version', currentVersion],
      ['Selected Installer', newVersion],
    ]),
    buttons: [
      { text: 'Cancel', answer: false },
      { text: isOlder ? 'Install Anyway' : 'Install Update', answer: true },
    ],
    focus: 'first',
    dismissed: false,
  });
  if (!isWanted || !(await save())) return;

  const launched = await bridge.launchUpdateInstaller(filePath);
  if (launched.ok || launched.canceled) return;
  await showError(
    'Unable to Launch Installer',
    launched.error || 'Tavolen could not start the selected installer.',
  );
}
