/** A show in Node that is led from outside: by OSC, MIDI, keys, the clock and timecode. */
import type { MidiMessage, MidiPort, TimecodeState } from '../../app/bridge/requests/midi';
import type { OscCommand } from '../../app/bridge/requests/network';
import { createControl } from '../../app/workspace/control/create';
import { openShow, type Scenario } from './run-show';

/** One session of timecode that a device runs. */
export interface DeviceSession {
  frame: number;
  paused: boolean;
}

export function openControlledShow(scenario: Omit<Scenario, 'steps'>) {
  const show = openShow(scenario);
  const { services, clock } = show;
  const told: string[] = [];
  const ports: MidiPort[] = [{ id: 'pad', name: 'Pad' }];
  const sessions = new Map<number, DeviceSession>();
  const heard = new Set<(message: MidiMessage) => void>();
  let followOsc = (_commands: Pick<OscCommand, 'address'>[]) => {};

  /** A device that answers after a moment, so that anything can happen in between. */
  const answer = async <Reply>(reply: () => Reply): Promise<Reply> => {
    await new Promise<void>((answered) => clock.after(10, answered));
    return reply();
  };
  const change = (id: number, fields: Partial<DeviceSession>) =>
    answer((): TimecodeState => {
      const session = sessions.get(id);
      if (!session) return { ok: false, error: 'The cable was pulled' };
      Object.assign(session, fields);
      return { ok: true, currentFrame: session.frame, paused: session.paused };
    });

  Object.assign(services.bridge, {
    async broadcastOsc(address: string) {
      told.push(address);
      return { ok: true };
    },
    onNetworkOscCommand(listener: typeof followOsc) {
      followOsc = listener;
    },
    onNetworkProblems() {},
    midiListInputs: async () => [...ports],
    midiListOutputs: async () => [...ports],
    midiOpenInput: async () => ({ ok: true }),
    midiCloseInput: async () => ({ ok: true }),
    onMidiMessage(listener: (message: MidiMessage) => void) {
      heard.add(listener);
      return () => heard.delete(listener);
    },
    midiStartMtcOutput: ({ sessionId, startFrame }: { sessionId: number; startFrame: number }) =>
      answer(() => {
        sessions.set(sessionId, { frame: startFrame, paused: false });
        return { ok: true };
      }),
    midiPauseMtcOutput: (id: number) => change(id, { paused: true }),
    midiResumeMtcOutput: (id: number) => change(id, { paused: false }),
    midiSeekMtcOutput: (id: number, frame: number) => change(id, { frame }),
    midiGetMtcOutputState: (id: number) => change(id, {}),
    midiStopMtcOutput: (id: number) => answer(() => ({ ok: sessions.delete(id) })),
  });
  const { logic } = services.control;
  services.control = createControl(services);
  services.control.logic.setDebug(false);
  // What happens goes on into the journal of the show.
  services.control.logic.on('*', ({ type, payload }) => logic.emit(type, payload));
  services.control.bindNetworkOscBridge();
  // In the application, cues can be started from outside once the settings are read.
  services.settings.set('control.externalTriggers.enabled', true, 'test');

  return {
    ...show,
    /** What OSC devices were told. */
    told,
    ports,
    sessions,
    osc: (address: string) => followOsc([{ address }]),
    midi(...data: MidiMessage['data']) {
      for (const hear of heard) hear({ deviceId: 'pad', deviceName: 'Pad', timestamp: 0, data });
    },
  };
}
