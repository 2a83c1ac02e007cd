/*
 * Shows the key and the MIDI control assigned to each action and captures new ones. At most one
 * row waits at a time: starting a capture ends the previous one, and the input that arrives is
 * either assigned or refused as a duplicate. Both kinds of capture are asynchronous, so a wait is
 * identified by its own object in `waiting`, and late results are compared with it or cancelled
 * through its `end`. The MIDI part also depends on the chosen input device, which can be picked by
 * hand or is taken from the learned control.
 */
import { html } from 'lit-html';
import type { MidiPort } from '../../bridge/requests/midi';
import { getKeyHolder, getPressedNames } from '../../morvane-core/control/key-holder';
import { normalizeKeyboardEvent } from '../../morvane-core/control/keys';
import {
  actionNames,
  actions,
  blankMidi,
  type MidiAssignment,
  midiAssignmentDisplay,
  type ShortcutAction,
  setAssignment,
} from '../../morvane-core/control/shortcuts';
import type { Scope } from '../../morvane-core/scope';
import { captureKey } from '../../page/capture-key';
import { learnControl } from '../../page/learn-control';
import { choiceField } from '../fields';
import { isTaken, learnInputOf } from '../midi-learn';
import type { PageNeeds, SettingsPage } from '../settings-page';

type Kind = 'keyboard' | 'midi';
/**
 * Names one row across both lists, such as 'midi.' followed by the action, since every action has
 * a row in each.
 */
type Row = `${Kind}.${ShortcutAction}`;

const NONE = 'None';

export function createShortcutsPage({
  bridge,
  copy,
  redraw,
}: Pick<PageNeeds, 'bridge' | 'copy' | 'redraw'>): SettingsPage {
  let inputs: readonly MidiPort[] = [];
  /** The row that waits for a key or a control, what it asks for, and how to end that. */
  let waiting: { row: Row; asks: string; end(): void } | undefined;
  /** The row whose key or control was refused, since it does something else already. */
  let refused: Row | undefined;

  // Worked out on each call, because both the stored device and the list of inputs change while
  // the page is open.
  const learnInput = () => learnInputOf(copy.document.shortcuts, inputs);

  function stopWaiting(): void {
    // Ends the capture itself before forgetting it; dropping the object alone would leave it
    // listening. Also called when nothing waits, to clear a refusal.
    waiting?.end();
    waiting = undefined;
    refused = undefined;
    redraw();
  }

  async function listInputs(): Promise<void> {
    inputs = await bridge.midiListInputs();
    redraw();
  }

  function assign(kind: Kind, action: ShortcutAction, assignment: string | MidiAssignment): void {
    copy.edit((document) => setAssignment(document, kind, action, assignment));
  }

  function waitForKey(action: ShortcutAction): void {
    stopWaiting();
    const row = `keyboard.${action}` as const;
    const end = captureKey(normalizeKeyboardEvent, async (keys, press) => {
      const cueKeys = await bridge.getCueKeys();
      // While the cue keys were being fetched, the wait may have been ended or another row
      // started. The key then belongs to nobody and is dropped.
      if (waiting !== mine) return;
      // Has to come before the check, since it clears `refused`, which may be set just below.
      stopWaiting();
      // The action's own key is blanked, so that pressing the same key again is not refused as a
      // duplicate of itself.
      const others = { ...copy.document.shortcuts.keyboard, [action]: '' };
      const cuesWith = (name: string) => cueKeys.filter((key) => key === name);
      if (getKeyHolder(getPressedNames(press), others, cuesWith)) refused = row;
      else assign('keyboard', action, keys);
      redraw();
    });
    const mine = { row, asks: 'Press keys...', end };
    waiting = mine;
  }

  async function waitForControl(action: ShortcutAction): Promise<void> {
    stopWaiting();
    const ended = new AbortController();
    const mine = { row: `midi.${action}` as const, asks: '', end: () => ended.abort() };
    // Claimed before the first await, so that `stopWaiting` can abort this attempt while it is
    // still being set up. With `asks` empty, the row goes on showing its present assignment.
    waiting = mine;
    // Fetched first, so that the port is looked up among the devices present now.
    await listInputs();
    const { port } = learnInput();
    // Ends the wait before judging the control, because `stopWaiting` would otherwise wipe the
    // refusal that `takeControl` may set.
    const take = (control: MidiAssignment) => {
      stopWaiting();
      takeControl(action, control);
    };
    // False without a port, and also when learning could not start; the two cases get different
    // texts below. If the wait has ended meanwhile, `mine` is no longer in `waiting`, so its text
    // isn't drawn.
    const listens = port && (await learnControl(bridge, port.id, take, ended.signal));
    // The operator is only asked now: until the page listens, the control may still be GO.
    if (listens) mine.asks = 'Move MIDI control...';
    else mine.asks = port ? 'Device can’t be opened' : 'Choose a device';
    redraw();
  }

  function takeControl(action: ShortcutAction, control: MidiAssignment): void {
    // The control's device becomes the chosen input even if the control itself is then refused.
    chooseInput(control.deviceId, control.deviceName);
    if (isTaken(copy.document.shortcuts, action, control)) refused = `midi.${action}`;
    else assign('midi', action, control);
  }

  function chooseInput(id: string, name: string): void {
    copy.edit(({ shortcuts }) => {
      shortcuts.midiInputId = id;
      shortcuts.midiInputName = name;
    });
  }

  function drawRow(kind: Kind, action: ShortcutAction) {
    const row: Row = `${kind}.${action}`;
    const { keyboard, midi } = copy.document.shortcuts;
    const isKey = kind === 'keyboard';
    const assigned = isKey ? keyboard[action] : midiAssignmentDisplay(midi[action]);
    const isWaiting = waiting?.row === row;
    // The first match wins: a prompt, then a refusal, then the assignment. A refused row therefore
    // hides its old assignment, which is still stored.
    const text =
      isWaiting && waiting?.asks
        ? html`<span class="signal-wait">${waiting.asks}</span>`
        : refused === row
          ? html`<span class="signal-problem">Duplicate assignment</span>`
          : assigned
            ? html`<span data-i18n-ignore data-ltr title=${assigned}>${assigned}</span>`
            : html`<span class="quiet">Not assigned</span>`;
    // Clear ends a wait or a refusal only if it belongs to this row, so a capture running in
    // another row goes on.
    return html`<div class="shortcut" role="group" aria-label=${actionNames[action]} data-shortcut=${row}>
      <b>${actionNames[action]}</b>
      ${text}
      <button
        type="button"
        @click=${() => (isKey ? waitForKey(action) : waitForControl(action))}
      >Capture</button>
      <button
        type="button"
        @click=${() => {
          if (isWaiting || refused === row) stopWaiting();
          assign(kind, action, isKey ? '' : blankMidi());
        }}
      >Clear</button>
    </div>`;
  }

  function drawInputChoice() {
    const { id, name, port } = learnInput();
    const saved = id || name;
    // A stored device that isn't connected gets an entry of its own marked "(Disconnected)";
    // without it, the field would show None although a device is still saved.
    const gone = !port && saved !== '' && saved !== NONE;
    return choiceField({
      label: 'Device',
      value: port?.id ?? (gone ? saved : NONE),
      choices: [
        [NONE, NONE],
        ...(gone ? ([[saved, `${name || id} (Disconnected)`]] as const) : []),
        ...inputs.map(
          (input) =>
            [
              input.id,
              `${input.name || input.id} (${input.connected === false ? 'Disconnected' : 'Connected'})`,
            ] as const,
        ),
      ],
      write(chosen) {
        // Read before `stopWaiting`, which forgets the row. If a MIDI row was waiting, it starts
        // over with the new device, and `waitForControl` lists the inputs itself; otherwise they
        // are listed here.
        const learning = actions.find((action) => waiting?.row === `midi.${action}`);
        stopWaiting();
        const input = inputs.find(({ id }) => id === chosen);
        // Choosing None finds no input and stores two empty strings.
        chooseInput(input?.id ?? '', input?.name ?? '');
        if (learning) waitForControl(learning);
        else listInputs();
      },
    });
  }

  return {
    title: 'Shortcuts',
    topic: 'Keyboard / MIDI',
    about: 'Keyboard and MIDI control mappings for core Tavolen actions.',

    show(shown: Scope) {
      // Leaving the page ends a capture too, so no key or control is caught for a row that can't
      // be seen.
      shown.own(stopWaiting);
      // Whoever works in the main window plays the show: the next pad is a cue's.
      const leave = () => waiting && stopWaiting();
      window.addEventListener('blur', leave);
      shown.own(() => window.removeEventListener('blur', leave));
      listInputs();
    },

    draw: () => html`<div class="columns wide-columns">
      <section>
        <div class="section-head"><h2>Keyboard</h2><span class="quiet">Key capture</span></div>
        ${actions.map((action) => drawRow('keyboard', action))}
      </section>
      <section>
        <div class="section-head"><h2>MIDI</h2><span class="quiet">MIDI capture</span></div>
        <div class="fields">${drawInputChoice()}</div>
        ${actions.map((action) => drawRow('midi', action))}
      </section>
    </div>`,
  };
}
