import type { Handlers, PageLoad } from '../../bridge/operations';
import type { LtcOutput } from '../../morvane-native/audio';
import { createPageHoldings } from '../page-holdings';

interface LtcNeeds {
  wasapi: { ltc: LtcOutput };
  asio: { ltc: LtcOutput };
}

/** Timecode as sound, on the engine that each request names. What a page started ends with it. */
export function createLtcRequests({ wasapi, asio }: LtcNeeds) {
  const on = (engine: unknown) => (String(engine).toLowerCase() === 'asio' ? asio : wasapi).ltc;
  const sessions = createPageHoldings<string>((session) => {
    const [engine, id] = session.split(' ');
    on(engine).stopLtcOutput(id);
  });
  const key = (engine: unknown, id: unknown) => `${engine} ${id}`;

  return {
    pageGone: (page: PageLoad) => sessions.end(page),
    handlers: {
      'audio:start-ltc-output'(from, request) {
        sessions.take(from, key(request.engine, request.sessionId));
        return on(request.engine).startLtcOutput(request);
      },
      'audio:pause-ltc-output': (_from, engine, id) => on(engine).pauseLtcOutput(id),
      'audio:resume-ltc-output': (_from, engine, id) => on(engine).resumeLtcOutput(id),
      'audio:seek-ltc-output': (_from, engine, id, frame) => on(engine).seekLtcOutput(id, frame),
      'audio:stop-ltc-output'(_from, engine, id) {
        sessions.forget(key(engine, id));
        return on(engine).stopLtcOutput(id);
      },
      'audio:get-ltc-output-state': (_from, engine, id) => on(engine).getLtcOutputState(id),
    } satisfies Partial<Handlers>,
  };
}
