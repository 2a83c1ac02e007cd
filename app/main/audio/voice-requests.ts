import type { Handlers } from '../../bridge/operations';
import type { VoiceOrders } from '../../morvane-native/audio';

/** Orders to several voices at once, on the engine that each request names. */
export function createVoiceRequests(engines: Record<'wasapi' | 'asio', { orders: VoiceOrders }>) {
  const on = (engine: unknown) => engines[engine === 'asio' ? 'asio' : 'wasapi'].orders;
  return {
    handlers: {
      'morvane-audio:pause-voices': (_from, engine, ids) => on(engine).pauseVoices(ids),
      'morvane-audio:move-voices': (_from, engine, moves) => on(engine).moveVoices(moves),
    } satisfies Partial<Handlers>,
  };
}
