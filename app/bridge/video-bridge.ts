import type { Wire } from './page-bridge';
import {
  type VideoOutputEvents,
  type VideoReports,
  videoOutputEvents,
  videoReports,
} from './requests/video';

/** All that the page of a video output has of the main process. Other channels don't exist for it. */
export interface VideoBridge {
  send<R extends keyof VideoReports>(channel: R, report: VideoReports[R]): void;
  on<E extends keyof VideoOutputEvents>(
    channel: E,
    listener: (payload: VideoOutputEvents[E]) => void,
  ): void;
}

export function createVideoBridge(wire: Wire): VideoBridge {
  const reports: readonly string[] = videoReports;
  const events: readonly string[] = videoOutputEvents;
  return {
    send(channel, report) {
      // Without a main process nobody is left who could use it.
      if (reports.includes(channel)) wire.request(channel, [report]).catch(() => {});
    },
    on(channel, listener) {
      if (events.includes(channel)) wire.on(channel, listener as (payload: unknown) => void);
    },
  };
}
