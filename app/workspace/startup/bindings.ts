import { translatePage } from '../../locales/translate-page';
import { initMorvaneFocusModality } from '../../page/focus-mode';
import { bindTextFields, leaveText, turnFromText } from '../../page/text-field';
import { bindParts } from '../bind-parts';
import type { Needs } from '../services';
import { bindVideoEvents } from './video-events';

export type BindingNeeds = Needs<
  | 'bridge'
  | 'clock'
  | 'settings'
  | 'show'
  | 'playback'
  | 'transport'
  | 'mixer'
  | 'video'
  | 'media'
  | 'control'
  | 'cueList'
  | 'inspector'
  | 'workspaceWindow'
  | 'log'
  | 'watchdogLog'
>;

/** Brings every area of the page to life. */
export function bindPage(services: BindingNeeds): void {
  const { bridge, show, playback, transport, mixer, media, control } = services;
  const { cueList, inspector, workspaceWindow, log } = services;
  bindParts(log, [
    ['the focus', initMorvaneFocusModality],
    ['texts', () => bindTexts(services)],
    ['the language', () => translatePage(bridge)],
    ['OSC commands', () => control.bindNetworkOscBridge()],
    ['cues that start by the clock', () => control.startClockTriggers()],
    ['the inspector', () => inspector.bind()],
    ['the cue list', () => cueList.bind()],
    ['the sound that comes next', () => transport.followShow()],
    ['the running cues', () => playback.showRunningCues()],
    ['edits of running cues', () => mixer.followEdits()],
    ['the mixer', () => mixer.bindMixerTab()],
    ['the effects', () => mixer.bindProcessingTab()],
    ['the keyboard', () => bindKeyboard(services)],
    ['the window', () => workspaceWindow.bind()],
    ['the cue editor', () => media.bindEditors()],
    ['the video outputs', () => bindVideoEvents(services)],
    ['menu commands', () => bridge.onMenuAction(workspaceWindow.runMorvaneMenuAction)],
    [
      'the close button',
      () =>
        bridge.onAppCloseRequest(({ requestId }) => {
          turnFromText();
          show.answerCloseRequest(requestId);
        }),
    ],
  ]);
}

/** A text that was begun is left when another show is opened: the next letter would be for that. */
function bindTexts({ show }: Needs<'show'>): void {
  bindTextFields();
  show.onChange(() => {
    if (show.file.replacing) leaveText();
  });
}

/** Keys are heard here before whatever has the focus, which may use them otherwise. */
function bindKeyboard({ control, workspaceWindow }: Needs<'control' | 'workspaceWindow'>): void {
  const inCapture = { capture: true };
  document.addEventListener('keydown', (event) => control.handleShortcutKeydown(event), inCapture);
  document.addEventListener('keydown', workspaceWindow.handleCommandKeydown, inCapture);
}
