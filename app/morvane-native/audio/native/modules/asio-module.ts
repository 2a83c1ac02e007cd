import type { AsioDriverRequest, AsioProbe, AsioStream } from '../../../../bridge/requests/asio';
import type { AsioDriver, AsioStatus } from '../../../../bridge/requests/audio-devices';
import type { VoiceEq, VoicePosition, VoiceTelemetry } from '../../../../bridge/requests/voices';
import type { ConnectToApplication } from './host';
import type { LtcOperations } from './ltc-operations';
import type { VoiceOrders } from './voice-orders';

/**
 * What `asio-device-manager` exports: the endpoints once more, as drivers under their names. There
 * is no control panel. Results and PCM are as `WasapiModule` says; failures also carry `error`.
 */
export interface AsioModule extends ConnectToApplication, LtcOperations, VoiceOrders {
  getAsioBuildInfo(): Record<string, unknown>;
  getAsioStatus(): AsioStatus;
  listAsioDrivers(): AsioDriver[];
  /** Opens nothing. */
  probeAsioDriver(request: AsioDriverRequest): AsioProbe;

  /** An unknown driver fails; a request that names none means the default one. */
  startAsioSilentStream(request: AsioDriverRequest): AsioStream;
  /** All voices go. */
  stopAsioStream(): AsioStream;

  enqueueAsioCueAudio(
    pcm: Float32Array,
    channels: number,
    voiceId: string,
    armPaused: boolean,
    finalized: boolean,
    fromFrame?: number,
  ): AsioStatus;
  appendAsioCueAudio(
    pcm: Float32Array,
    channels: number,
    voiceId: string,
    finalize: boolean,
    fromFrame?: number,
  ): AsioStatus;
  releaseAsioVoiceGroup(voiceIds: readonly string[]): AsioStatus;
  pauseAsioCueAudio(voiceId: string): AsioStatus;
  resumeAsioCueAudio(voiceId: string): AsioStatus;
  seekAsioCueAudio(voiceId: string, seconds: number): AsioStatus;
  getAsioCueAudioPosition(voiceId: string): VoicePosition;
  removeAsioCueAudio(voiceId: string): AsioStatus;
  /** The levels are reached after `rampMs`, 20 when missing. */
  setAsioVoiceOutputMatrix(
    voiceId: string,
    left: ArrayLike<number>,
    right: ArrayLike<number>,
    rampMs?: number,
  ): AsioStatus;
  setAsioVoiceEq(voiceId: string, eq: Partial<VoiceEq>): AsioStatus;
  getAsioVoiceProcessorTelemetry(voiceId: string): VoiceTelemetry;
}
