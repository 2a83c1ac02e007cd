/*
 * Starts the application, joins its parts and ends it. First it makes sure that this is the only
 * instance, then it loads the settings and starts the browser while media, sound and MIDI are
 * prepared. The windows, the bridge that serves their pages, and the first window follow. Several
 * parts need each other, so they get arrow functions that read a later `const` or a replaced `let`
 * only when called; calling one too early throws or reaches the placeholder. Every orderly end
 * goes through `quit`, which releases things in a fixed order and sets the exit code.
 */
import { readFile } from 'node:fs/promises';
import { cpus, homedir } from 'node:os';
import path from 'node:path';
import { joinHandlers } from '../bridge/handlers';
import { type BridgeServer, startBridgeServer } from '../bridge/server';
import { createSystemClock } from '../morvane-core/clock';
import { startChromium } from '../platform/chromium';
import { createDesktopDialogs, createScriptedDialogs, whileOpen } from '../platform/dialogs';
import { findDocumentsFolder } from '../platform/documents-folder';
import { lockInstance } from '../platform/instance-lock';
import { keepDisplayAwake } from '../platform/keep-awake';
import type { Desktop } from '../platform/platform';
import { createProcessTable } from '../platform/process-table';
import { createAudio } from './audio/requests';
import { setConsoleAside } from './console/set-console-aside';
import { createCpuUsage } from './cpu-usage';
import { createDiagnosticsRequests } from './diagnostics/requests';
import { openFirstWindow } from './first-window';
import { createInstallationRequests } from './installation/requests';
import { createLaterStarts } from './later-start';
import { createLocaleRequests } from './locale';
import { createMedia } from './media/requests';
import { createMidi } from './midi/requests';
import { createNetworkControl } from './network-control/network-control';
import { createNetworkRequests } from './network-control/requests';
import { createPackages } from './packages/requests';
import { createPageDialogs } from './page-dialogs';
import { permissionsOf } from './page-permissions';
import { createSettingsRequests } from './settings/requests';
import { createSettingsManager } from './settings/settings-manager';
import { findMorvaneProjectArg } from './show-argument';
import { createShows } from './shows/requests';
import { createResourceRelease, onProcessSignal } from './shutdown';
import { createSleepProtection } from './sleep-protection';
import { createStartWindowRequests } from './start-window';
import { readTestSupport } from './test-support';
import { takeUnexpectedErrors } from './unexpected-errors';
import { configureTavolenUserData, insistOnWritable, userDataFolder } from './user-data';
import { createVideo } from './video/requests';
import { createWatchdogLog } from './watchdog-log';
import { createProjectOpener } from './windows/open-project';
import { createWindowRequests } from './windows/requests';
import { createPendingStartupCommand } from './windows/startup-command';
import { createWindows } from './windows/windows';

const clock = createSystemClock();
/**
 * The folder above the one this module runs from; the pages and `bridge/before-page.js` are found
 * relative to it.
 */
const appFolder = path.dirname(import.meta.dirname);
setConsoleAside(appFolder);
/**
 * The working folder goes along with the arguments because a later start is served by another
 * process: `a.tavl` has to be looked for where that start was made, not where the running instance
 * was.
 */
const start = { args: process.argv.slice(2), folder: process.cwd() };
/**
 * Without test support the fallbacks below apply: native dialogs, the user's own data folder and
 * no debugging port.
 */
const testSupport = readTestSupport(start.args);
const answers = testSupport?.dialogs ?? 'native';
// What is typed into a dialog must not run the show. Before there are windows, no keys reach them.
let holdKeys: Desktop['holdKeys'] = () => () => {};
const dialogs = createPageDialogs(
  whileOpen(
    answers === 'native' ? createDesktopDialogs(appFolder) : createScriptedDialogs(answers),
    () => holdKeys(),
  ),
  clock,
);
const unexpectedErrors = takeUnexpectedErrors(dialogs);

// Until there is something to release, a signal just ends the process.
let quit: (reason: string) => void = () => process.exit(0);
onProcessSignal((signal) => quit(signal));

// One instance. A later start hands over what it was asked to open, and ends.
const userData = testSupport?.userData ?? userDataFolder(process.platform, homedir(), process.env);
const laterStarts = createLaterStarts(clock);
/**
 * `serve` can be called from now on, long before there are windows. Such starts wait until
 * `firstWindowDecided` at the very end.
 */
const instance = await lockInstance(userData, start, laterStarts.serve);
// This process was the later start. Its exit code passes on how the running instance answered: 0
// when it did what was asked, else 1.
if ('handedOver' in instance) {
  if (!instance.handedOver.ok) console.warn(instance.handedOver.error);
  process.exit(instance.handedOver.ok ? 0 : 1);
}

// What the application keeps, and what it needs of the machine.
await insistOnWritable(userData);
// Awaited before the settings and the browser's profile, which both live in this folder.
await configureTavolenUserData(userData);
const settings = createSettingsManager(userData);
/**
 * A snapshot for what is decided once, such as the browser's graphics options. The callbacks below
 * load the settings again at each call, so they follow later changes.
 */
const { performance, systemProtection } = (await settings.load()).settings;
const watchdogLog = createWatchdogLog({
  userData,
  isOn: async () => (await settings.load()).settings.advanced.logging.enableLogging,
  date: clock.date,
});
const sleepProtection = createSleepProtection(keepDisplayAwake);
// The browser takes longest, so sound, media files and MIDI are made ready meanwhile.
const startingDesktop = startChromium({
  profile: path.join(userData, 'Browser'),
  displays: testSupport?.displays,
  debuggingPort: testSupport !== null,
  permissionsOf: (address) => permissionsOf(address, appFolder, process.platform),
  ...performance.graphics,
});
const documentsFolder = findDocumentsFolder();

// Media files, and sound, which plays through a page that nobody sees.
const media = createMedia({
  appFolder,
  userData,
  clock,
  usesProbeCache: async () => (await settings.load()).settings.performance.cache.videoCache,
  push: (...event) => bridge.push(...event),
});
const audio = createAudio({
  appFolder,
  clock,
  leasedPcm: media.leasedPcm,
  watchdogLog,
  // `windows` is declared further down, so it may be read only when the catalog changes, not while
  // `createAudio` runs.
  broadcast: (catalog) => windows.broadcast('morvane-audio:native-device-catalog-changed', catalog),
});
audio.connectToApplication({
  args: start.args,
  throughPage: testSupport?.soundThroughPage === true,
  // The browser may still be starting when the sound needs it, so both callbacks wait for the same
  // promise instead of using `desktop`.
  onServerBack: async () => (await startingDesktop).restartSound(),
  openOutputPage: async (beforePage) =>
    (await startingDesktop).openHiddenPage({
      page: path.join(appFolder, 'sound-output/sound-output.html'),
      beforePage,
    }),
});

const midi = await createMidi({ appFolder, clock, push: (...event) => bridge.push(...event) });
const networkControl = createNetworkControl({
  clock,
  // Without a workspace there is nobody to receive the commands, and they are dropped, not kept
  // for later.
  sendToWorkspace: (commands) => windows.workspace?.push('network-osc-command', commands),
  tellProblems: (problems) => windows.workspace?.push('network-problems', problems),
});

// The windows, and what their pages can ask for.
const desktop = await startingDesktop;
// The dialogs were given an arrow that looks this variable up each time, so those opened from here
// on hold the keys of the real windows.
holdKeys = desktop.holdKeys;
if (!desktop.visible && !testSupport) console.log('There is no screen: the windows stay unseen.');
const shows = createShows({
  userData,
  settings,
  dialogs,
  date: clock.date,
  documentsFolder,
  // Shows and the startup command need each other. This arrow breaks the circle: `startupCommand`
  // is created next, from `shows.files`.
  openShow: () => startupCommand.openShow(),
});
const startupCommand = createPendingStartupCommand(shows.files.readProjectFile);
const windows = createWindows({
  appFolder,
  clock,
  desktop,
  dialogs,
  startupCommand,
  preRelease: testSupport?.preRelease === true,
  // The bridge starts only after the windows exist, since its handlers need them; hence a getter
  // and not the bridge itself.
  bridge: () => bridge,
});
const opener = createProjectOpener({
  clock,
  windows,
  readProjectFile: shows.files.readProjectFile,
});
const video = createVideo({
  appFolder,
  desktop,
  bridge: () => bridge,
  tellWorkspace: (event, report) => windows.workspace?.push(event, report),
  getRenderingDevice: async () => (await settings.load()).settings.video.renderingDevice,
});
/**
 * Until this await is over, reading `bridge` throws. Nothing created above may push to a page
 * before then.
 */
const bridge: BridgeServer = await startBridgeServer(
  joinHandlers(
    watchdogLog.handlers,
    createCpuUsage({
      clock,
      cores: cpus().length,
      readProcesses: createProcessTable().read,
    }),
    createWindowRequests({ windows, startupCommand, quit: () => quit('before-quit') }),
    createStartWindowRequests({
      windows,
      startupState: shows.startupState,
      chooseProject: shows.files.chooseProject,
      opener,
      dialogs,
      // An arrow, because `quit` is replaced below. Passing its present value would keep the
      // placeholder, which ends the process without releasing anything.
      quit: () => quit('before-quit'),
    }),
    dialogs.handlers,
    createLocaleRequests(windows),
    createSettingsRequests({
      clock,
      settings,
      networkControl,
      sleepProtection,
      hasWorkspace: () => windows.workspace !== undefined,
      sendToPages: (update) => windows.broadcast('settings-updated', update),
    }),
    shows.handlers,
    createPackages({
      ...shows,
      appFolder,
      clock,
      dialogs,
      date: clock.date,
      mayBeMedia: media.mayBeMedia,
    }),
    createDiagnosticsRequests({
      clock,
      dialogs,
      documentsFolder,
      settings,
      desktop,
      networkControl,
      watchdogLog,
      reportOnEngines: audio.reportOnEngines,
      // Goes to the workspace alone, whereas the settings requests above send the same event to
      // every window.
      tellWorkspace: (update) => windows.workspace?.push('settings-updated', update),
    }),
    createInstallationRequests({
      clock,
      dialogs,
      closeWorkspace: windows.closeWorkspace,
      quit: () => quit('before-quit'),
    }),
    audio.handlers,
    media.handlers,
    midi.handlers,
    createNetworkRequests(networkControl),
    video.handlers,
  ),
  await readFile(path.join(appFolder, 'bridge/before-page.js'), 'utf8'),
);
// These are registered before the first window opens, so that each part hears of the pages that go
// from the start.
windows.onPageGone(dialogs.pageGone);
windows.onPageGone(audio.pageGone);
windows.onPageGone(media.pageGone);
windows.onPageGone(midi.pageGone);
windows.onPageGone(video.pageGone);

// The end, whoever asks for it.
const releaseResources = createResourceRelease({
  ...audio.held,
  ...midi.held,
  ...video.held,
  // All releases share one object, so a name that also occurs in the parts spread above would
  // replace theirs.
  disableSleepProtection: () => sleepProtection.applySystemSleepProtection(false),
});
/**
 * The end can be asked for by a page, a signal, the last window closing or the loss of the
 * browser, and one may follow from another. Only the first request, with its reason, counts.
 */
let quitting = false;
// From here on a signal, too, takes the orderly way out instead of the placeholder's immediate
// exit.
quit = async (reason) => {
  if (quitting) return;
  quitting = true;
  unexpectedErrors.carryOn();
  instance.lock.refuse();
  // The next start waits for the end of this process, so it ends whatever hangs on the way.
  clock.after(10_000, () => process.exit(1));
  await releaseResources(reason);
  await audio.disconnectFromApplication();
  // The browser ends before the bridge, so that its pages have a server for as long as they live.
  // The log is waited for last, after the parts that were given it.
  const hadDied = await desktop.end();
  await bridge.end();
  await watchdogLog.settled();
  console.log('[shutdown] app quit complete');
  // Whoever watches over the program starts it again only when it has failed. A signal may have ended
  // the browser, too.
  process.exit(hadDied && reason === 'before-quit' ? 1 : 0);
};
windows.onAllClosed(() => quit('before-quit'));
// Losing the browser has the same reason as closing the last window. What tells them apart is
// `hadDied`: if it is true the exit code is 1, after an ordinary close it is 0.
desktop.onLost(() => quit('before-quit'));

// The first window: the show that was asked for, or the start window.
sleepProtection.applySystemSleepProtection(systemProtection.preventSystemSleep);
audio.initializeNativeAudioCatalogNotifications();
/**
 * Relative paths are taken from the folder of the start. Without a show the start window opens.
 */
const show = await findMorvaneProjectArg(start.args, start.folder);
await openFirstWindow(show, { clock, windows, opener, dialogs });
unexpectedErrors.carryOn();

// Releases the later starts that have been waiting. It comes after the first window, so that they
// find one to bring to the front instead of racing it.
laterStarts.firstWindowDecided({
  openShow: (path) => opener.openMorvaneProjectFromShell(path, 'file-association-second-instance'),
  bringToFront: windows.bringToFront,
});
