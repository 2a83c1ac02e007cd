import type { Needs } from '../../services';

export type OscErrorCode =
  'cue_not_found' | 'duplicate_cue_number' | 'cue_not_running' | 'invalid_command';

/** The state of a cue that OSC devices are told, by the event that brings it. Groups have none. */
const states: Record<string, string> = {
  'cue.started': 'started',
  'cue.paused': 'paused',
  'cue.resumed': 'resumed',
  'cue.stopped': 'stopped',
  'cue.finished': 'completed',
};

/** Doesn't wait: whether a device hears the message isn't known anyway. */
function tellEverybody({ bridge }: Needs<'bridge'>, what: string): void {
  for (const prefix of ['/tavolen/', '/morvane/']) {
    bridge.broadcastOsc(prefix + what).catch(() => {});
  }
}

/** Answers a command that could not be done. */
export function oscError(services: Needs<'bridge'>, code: OscErrorCode, value: string): void {
  tellEverybody(services, `error/${code}${value && `/${encodeURIComponent(value)}`}`);
}

/** Tells devices what became of a cue, when the settings want it. */
export function oscFeedbackForLogicEvent(
  services: Needs<'bridge' | 'settings'>,
  event: string,
  number: unknown,
): void {
  const { osc } = services.settings.document.control;
  const state = states[event];
  const name = String(number ?? '').trim();
  if (!state || !name || !osc.enabled || !osc.send) return;
  tellEverybody(services, `cue/${encodeURIComponent(name)}/${state}`);
}
