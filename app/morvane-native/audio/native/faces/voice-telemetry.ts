import type { VoiceTelemetry } from '../../../../bridge/requests/voices';
import type { EngineName } from '../engine/stream';
import type { Voices } from '../engine/voices';

export function voiceTelemetry(_voices: Voices, _id: string, backend: EngineName): VoiceTelemetry {
  return { ok: false, backend, status: 'processor_telemetry_unavailable', bins: [] };
}
