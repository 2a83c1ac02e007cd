import type { Result } from '../../../../bridge/request';
import type { VoiceMove } from '../../../../bridge/requests/voices';

/** Orders to several voices of a module, which all follow on the same frame. */
export interface VoiceOrders {
  pauseVoices(voiceIds: readonly number[]): Result;
  moveVoices(moves: readonly VoiceMove[]): Result;
}
