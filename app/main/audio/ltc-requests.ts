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
      audioStartLtcOutput(from, request) {
        sessions.take(from, read(request.sessionId));
        return timecode.startLtcOutput(request);
      },
      audioPauseLtcOutput: (_from, _engine, id) => timecode.pauseLtcOutput(read(id)),
      audioResumeLtcOutput: (_from, _engine, id) => timecode.resumeLtcOutput(read(id)),
      audioSeekLtcOutput: (_from, _engine, id, frame) =>
        timecode.seekLtcOutput(read(id), number(frame, 0)),
      audioStopLtcOutput(_from, _engine, id) {
        sessions.forget(read(id));
        return timecode.stopLtcOutput(read(id));
      },
      audioGetLtcOutputState: (_from, _engine, id) => timecode.getLtcOutputState(read(id)),
    } satisfies Partial<Handlers>,
  };
}
