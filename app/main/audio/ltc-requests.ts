import type { Handlers, PageLoad } from '../../bridge/operations';
import type { LtcOutput } from '../../morvane-native/audio';
import { createPageHoldings } from '../page-holdings';

type Engines = Record<'wasapi' | 'asio', { ltc: LtcOutput }>;

/** Timecode as sound, on the engine that each request names. What a page started ends with it. */
export function createLtcRequests(engines: Engines) {
  const nameOf = (engine: unknown) => (String(engine).toLowerCase() === 'asio' ? 'asio' : 'wasapi');
  const on = (engine: unknown) => engines[nameOf(engine)].ltc;
  const sessions = {
    wasapi: createPageHoldings<number>(engines.wasapi.ltc.stopLtcOutput),
    asio: createPageHoldings<number>(engines.asio.ltc.stopLtcOutput),
  };

  return {
    pageGone(page: PageLoad): void {
      sessions.wasapi.end(page);
      sessions.asio.end(page);
    },
    handlers: {
      'audio:start-ltc-output'(from, request) {
        sessions[nameOf(request.engine)].take(from, request.sessionId ?? 0);
        return on(request.engine).startLtcOutput(request);
      },
      'audio:pause-ltc-output': (_from, engine, id) => on(engine).pauseLtcOutput(id),
      'audio:resume-ltc-output': (_from, engine, id) => on(engine).resumeLtcOutput(id),
      'audio:seek-ltc-output': (_from, engine, id, frame) => on(engine).seekLtcOutput(id, frame),
      'audio:stop-ltc-output'(_from, engine, id) {
        sessions[nameOf(engine)].forget(id);
        return on(engine).stopLtcOutput(id);
      },
      'audio:get-ltc-output-state': (_from, engine, id) => on(engine).getLtcOutputState(id),
    } satisfies Partial<Handlers>,
  };
}
