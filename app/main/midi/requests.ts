/*
 * Connects the MIDI engine with pages. A message from an input is offered to the learning first
 * and reaches the subscribed pages only when the learning leaves it. Subscriptions and timecode
 * sessions are held by page, so `pageGone` can end what the page had, along with its learning. The
 * functions in `held` close inputs and outputs for the whole application, whoever opened them.
 */
import path from 'node:path';
import type { Events, Handlers, PageLoad } from '../../bridge/operations';
import type { Clock } from '../../morvane-core/clock';
import { createPageHoldings } from '../page-holdings';
import type { Held } from '../shutdown';
import { createMidiLearning } from './learning';
import { createMidiSubscriptions } from './subscriptions';

interface MidiNeeds {
  appFolder: string;
  clock: Clock;
  push<E extends keyof Events>(page: PageLoad, event: E, payload: Events[E]): void;
}

/** The machine's MIDI, for pages and for the application's end. */
export async function createMidi({ appFolder, clock, push }: MidiNeeds) {
  // Its library takes a while to load, for which the browser's start needn't wait.
  const { createMidiEngine } = await import('../../morvane-native/midi');
  const threads = path.join(appFolder, 'morvane-native/midi/native/build/Release');
  const midi = createMidiEngine(threads, clock);
  const inputs = createMidiSubscriptions({ midi, push });
  const learning = createMidiLearning(clock);
  // When a page ends, its sessions are handed to `stopMtcOutput` by their number.
  const timecodes = createPageHoldings<number>(midi.stopMtcOutput);
  midi.onMessage((message) => {
    // A control being learnt may also be in use for GO, so a message that `takes` claims must not
    // go on to the subscribers.
    if (!learning.takes(message)) inputs.sendNativeMidiMessageToSubscribers(message);
  });

  return {
    handlers: {
      midiListInputs: midi.listInputs,
      midiListOutputs: midi.listOutputs,
      midiOpenInput: (from, id) => inputs.addNativeMidiInputSubscription(from, String(id)),
      midiCloseInput: (from, id) => inputs.releaseNativeMidiInputSubscription(from, String(id)),
      // This waits for a message and opens no input itself.
      midiLearnControl: (from, id) => learning.learn(from, String(id)),
      midiEndLearning(from) {
        learning.end(from);
        return { ok: true };
      },
      // Ends the subscriptions of this page alone; an input that another page wants stays open.
      midiCloseAllInputs(from) {
        inputs.releaseMidiSubscriptionsOfWindow(from);
        return { ok: true };
      },
      // Outputs aren't counted by page: one page can close what another uses, and `pageGone`
      // leaves them open.
      midiOpenOutput: (_from, id) => midi.openOutput(String(id)),
      midiCloseOutput: (_from, id) => midi.closeOutput(String(id)),
      midiCloseAllOutputs: midi.closeAllOutputs,
      midiSendMessage: (_from, id, bytes) => midi.sendMessage(String(id), bytes),
      midiStartMtcOutput(from, options) {
        // Taken before the start, so the page already holds the session when the engine begins. A
        // missing number counts as session 0.
        timecodes.take(from, options.sessionId ?? 0);
        return midi.startMtcOutput(options);
      },
      midiPauseMtcOutput: (_from, session) => midi.pauseMtcOutput(session),
      midiResumeMtcOutput: (_from, session) => midi.resumeMtcOutput(session),
      midiSeekMtcOutput: (_from, session, frame) => midi.seekMtcOutput(session, frame),
      midiStopMtcOutput(_from, session) {
        // Forgotten first, so that the later end of the page doesn't stop the session a second
        // time.
        timecodes.forget(session);
        return midi.stopMtcOutput(session);
      },
      midiGetMtcOutputState: (_from, session) => midi.getMtcOutputState(session),
    } satisfies Partial<Handlers>,
    pageGone(page: PageLoad): void {
      learning.end(page);
      inputs.releaseMidiSubscriptionsOfWindow(page);
      timecodes.end(page);
    },
    held: {
      closeAllMidiInputs: midi.closeAllInputs,
      closeAllMidiOutputs: midi.closeAllOutputs,
    } satisfies Partial<Held>,
  };
}
