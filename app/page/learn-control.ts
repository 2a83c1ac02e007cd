import { type AssignedControl, readControl } from '../morvane-core/control/read-control';

/**
 * Hands over the next note or controller of a MIDI input, which nobody else hears then. Resolves when
 * it listens, with false when the input can't be opened.
 */
export async function learnControl(
  bridge: Pick<
    PageBridge,
    'midiOpenInput' | 'midiCloseInput' | 'midiLearnControl' | 'midiEndLearning'
  >,
  inputId: string,
  take: (control: AssignedControl) => void,
  ended: AbortSignal,
): Promise<boolean> {
  if (!(await bridge.midiOpenInput(inputId)).ok) return false;
  if (ended.aborted) {
    void bridge.midiCloseInput(inputId);
    return false;
  }
  ended.addEventListener('abort', () => bridge.midiEndLearning());
  void bridge.midiLearnControl(inputId).then((learnt) => {
    void bridge.midiCloseInput(inputId);
    const heard = learnt.ok && learnt.message && readControl(learnt.message);
    if (!heard || ended.aborted) return;
    const { deviceId, deviceName, type, channel, number } = heard;
    take({ deviceId, deviceName, type, channel, number });
  });
  return true;
}
