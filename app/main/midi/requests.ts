import path from 'node:path';
import type { Events, Handlers, PageLoad } from '../../bridge/operations';
import type { Clock } from '../../morvane-core/clock';
import { loadNativeMidi } from '../../morvane-native/midi';
import { createPageHoldings } from '../page-holdings';
import { createMidiLearning } from './learning';
import { createMidiSubscriptions } from './subscriptions';

interface MidiNeeds {
  appFolder: string;
  clock: Clock;
  push<E extends keyof Events>(page: PageLoad, event: E, payload: Events[E]): void;
}

/** The machine's MIDI, for pages and for the application's end. */
export function createMidi({ appFolder, clock, push }: MidiNeeds) {
  const midi = loadNativeMidi(path.join(appFolder, 'morvane-native/midi'));
  const inputs = createMidiSubscriptions({ midi, push });
  const learning = createMidiLearning(clock);
  const timecodes = createPageHoldings<number>(midi.stopMtcOutput);
  midi.onMessage((message) => {
    if (!learning.takes(message)) inputs.sendNativeMidiMessageToSubscribers(message);
  });

  return {
    handlers: {
      'midi:list-inputs': midi.listInputs,
      'midi:list-outputs': midi.listOutputs,
      'midi:open-input': (from, id) => inputs.addNativeMidiInputSubscription(from, String(id)),
      'midi:close-input': (from, id) => inputs.releaseNativeMidiInputSubscription(from, String(id)),
      'midi:learn-control': (from, id) => learning.learn(from, String(id)),
      'midi:end-learning'(from) {
        learning.end(from);
        return { ok: true };
      },
      'midi:close-all-inputs'(from) {
        inputs.releaseMidiSubscriptionsOfWindow(from);
        return { ok: true };
      },
      'midi:open-output': (_from, id) => midi.openOutput(String(id)),
      'midi:close-output': (_from, id) => midi.closeOutput(String(id)),
      'midi:close-all-outputs': midi.closeAllOutputs,
      'midi:send-message': (_from, id, bytes) => midi.sendMessage(String(id), bytes),
      'midi:start-mtc-output'(from, options) {
        timecodes.take(from, options.sessionId ?? 0);
        return midi.startMtcOutput(options);
      },
      'midi:pause-mtc-output': (_from, session) => midi.pauseMtcOutput(session),
      'midi:resume-mtc-output': (_from, session) => midi.resumeMtcOutput(session),
      'midi:seek-mtc-output': (_from, session, frame) => midi.seekMtcOutput(session, frame),
      'midi:stop-mtc-output'(_from, session) {
        timecodes.forget(session);
        return midi.stopMtcOutput(session);
      },
      'midi:get-mtc-output-state': (_from, session) => midi.getMtcOutputState(session),
    } satisfies Partial<Handlers>,
    pageGone(page: PageLoad): void {
      learning.end(page);
      inputs.releaseMidiSubscriptionsOfWindow(page);
      timecodes.end(page);
    },
    held: { closeAllMidiInputs: midi.closeAllInputs, closeAllMidiOutputs: midi.closeAllOutputs },
  };
}
