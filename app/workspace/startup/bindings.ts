import { translatePage } from '../../locales/translate-page';
import { errorText } from '../../morvane-core/error-text';
import { initMorvaneFocusModality } from '../../page/focus-mode';
import { bindTextFields, leaveText } from '../../page/text-field';
import { bindCueTools } from '../cue-list/left-panel/cue-tools';
import { bindTransportButtons } from '../cue-list/left-panel/transport-buttons';
import { bindNotesBox } from '../inspector/notes-box';
import type { Needs } from '../services';
import { runMorvaneMenuAction } from '../window/menu/menu-actions';
import { bindVideoEvents } from './video-events';

export type BindingNeeds = Needs<
  | 'bridge'
  | 'settings'
  | 'show'
  | 'playback'
  | 'transport'
  | 'mixer'
  | 'video'
  | 'media'
  | 'control'
  | 'cueList'
  | 'editInProgress'
  | 'watchdogLog'
  | 'log'
>;

/**
 * Connects every part of the page, in this order: where several listen to one key or click, the
 * first bound hears it first. What fails is named in the log, and the others are bound all the same.
 */
export function bindPage(services: BindingNeeds): void {
  const { bridge, show, playback, transport, mixer, media, control, cueList } = services;
  const { watchdogLog, log } = services;
  const steps: [part: string, bind: () => unknown][] = [
    ['the focus', initMorvaneFocusModality],
    ['texts', () => bindTexts(services)],
    ['fields for picking', () => cueList.bindPickedFields()],
    ['the language', () => translatePage(bridge)],
    ['OSC commands', () => control.bindNetworkOscBridge()],
    ['cues that start by the clock', () => control.startClockTriggers()],
    ['scrolling', () => cueList.initMorvaneElasticEdgeFeedback()],
    ['the inspector', () => cueList.bindInspector()],
    ['the clock', () => cueList.startStatusClock()],
    ['the CPU meter', () => cueList.startStatusSystemMeter()],
    ['the status bar', () => cueList.setupStatusBarControls()],
    ['the cue lists', () => cueList.initCueListTabs()],
    ['the sound that comes next', () => transport.followShow()],
    ['the running cues', () => playback.showRunningCues()],
    ['edits of running cues', () => mixer.followEdits()],
    ['the mixer', () => mixer.bindMixerTab()],
    ['the effects', () => mixer.bindProcessingTab()],
    ['the scrollbars', () => cueList.setupAutoHideScrollbars()],
    ['the transport', () => bindTransportButtons(services)],
    ['the notes', () => bindNotesBox(services)],
    ['the keyboard', () => bindKeyboard(services)],
    ['the splitters', () => cueList.setupSplitters()],
    ['the cue tools', () => bindCueTools(services)],
    ['the mode buttons', () => cueList.setupModeButtons()],
    ['Edit mode', () => cueList.setWorkspaceMode('edit')],
    ['the layout', () => cueList.applySavedLayout()],
    ['the diagnostic log', () => watchdogLog('session-summary', { stage: 'renderer-ready' })],
    [
      'menu commands',
      () => bridge.onMenuAction((action) => runMorvaneMenuAction(services, action)),
    ],
    [
      'the close button',
      () => bridge.onAppCloseRequest(({ requestId }) => show.answerCloseRequest(requestId)),
    ],
    ['the menu bar', () => cueList.setupMorvaneCustomMenu()],
    ['the video outputs', () => bindVideoEvents(services)],
    ['dropping media', () => cueList.setupMediaDragDrop()],
    ['the cue editor', () => media.bindEditors()],
    ['importing media', () => cueList.setupEmptyImportCard()],
    ['the empty list', () => cueList.setupCueListEmptySelectionClear()],
  ];
  for (const [part, bind] of steps) {
    try {
      bind();
    } catch (error) {
      log(`This part of the window does not work: ${part} (${errorText(error)})`);
    }
  }
}

/** A text that was begun is left when another show is opened: the next letter would be for that. */
function bindTexts({ show }: Needs<'show'>): void {
  bindTextFields();
  show.onChange(() => {
    if (show.file.replacing) leaveText();
  });
}

/** Keys are heard here before whatever has the focus, which may use them otherwise. */
function bindKeyboard({ control, cueList }: Needs<'control' | 'cueList'>): void {
  const inCapture = { capture: true };
  document.addEventListener('keydown', (event) => control.handleShortcutKeydown(event), inCapture);
  document.addEventListener('keydown', (event) => cueList.handleCommandKeydown(event), inCapture);
}
