import { number } from '../../bridge/arguments';
import type { Result } from '../../bridge/request';
import type { VoiceMove } from '../../bridge/requests/voices';
import { errorText } from '../../morvane-core/error-text';
import { listOf, recordOf } from '../../morvane-core/settings/stored-values';
import { readPasses, readSeconds } from '../../morvane-core/sound/passes';
import type { LoadedModule } from '../load-module';
import type { VoiceOrders as Operations } from './native/modules/voice-orders';

/** Orders to several voices of an engine. Whatever happens, each is answered. */
export type VoiceOrders = { [Name in keyof Operations]: (sent: unknown) => Result };

export function createVoiceOrders({ module, error }: LoadedModule<Operations>): VoiceOrders {
  function answer(order: () => Result | undefined): Result {
    try {
      return order() ?? { ok: false, error: error ?? 'The sound engine is out of date.' };
    } catch (thrown) {
      return { ok: false, error: errorText(thrown) };
    }
  }
  return {
    pauseVoices: (ids) => answer(() => module?.pauseVoices?.(readAll(ids).map(readId))),
    moveVoices: (moves) => answer(() => module?.moveVoices?.(readAll(moves).map(readMove))),
  };
}

const readAll = (sent: unknown) => listOf(sent, Number.POSITIVE_INFINITY);
const readId = (sent: unknown) => number(sent, 0);

function readMove(sent: unknown): VoiceMove {
  const { voiceId, passes, seconds, starts } = recordOf(sent);
  return {
    voiceId: readId(voiceId),
    passes: readPasses(passes),
    seconds: readSeconds(seconds),
    starts: starts === true,
  };
}
