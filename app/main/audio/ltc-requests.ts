import { number } from '../../bridge/arguments';
import type { Handlers, PageLoad } from '../../bridge/operations';
import type { AudioEngine } from '../../morvane-native/audio';
import { createPageHoldings } from '../page-holdings';

/**
 * Timecode as sound, on the one output stream, whichever engine a request names. What a page started
 * ends with it.
 */
export function createLtcRequests({ timecode }: Pick<AudioEngine, 'timecode'>) {
  const sessions = createPageHoldings<number>(timecode.stopLtcOutput);
  const read = (session: unknown) => number(session, 0);

  return {
    pageGone: (page: PageLoad) => sessions.end(page),
    handlers: {
      'audio:start-ltc-output'(from, request) {
        sessions.take(from, read(request.sessionId));
        return timecode.startLtcOutput(request);
      },
      'audio:pause-ltc-output': (_from, _engine, id) => timecode.pauseLtcOutput(read(id)),
      'audio:resume-ltc-output': (_from, _engine, id) => timecode.resumeLtcOutput(read(id)),
      'audio:seek-ltc-output': (_from, _engine, id, frame) =>
        timecode.seekLtcOutput(read(id), number(frame, 0)),
      'audio:stop-ltc-output'(_from, _engine, id) {
        sessions.forget(read(id));
        return timecode.stopLtcOutput(read(id));
      },
      'audio:get-ltc-output-state': (_from, _engine, id) => timecode.getLtcOutputState(read(id)),
    } satisfies Partial<Handlers>,
  };
}
