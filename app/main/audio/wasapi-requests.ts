/*
 * Ties each voice, and the one output stream, to the page that asked for it, so that both can be
 * ended when the page goes. Requests that need no such bookkeeping are passed on to the playback
 * operation of the same name. The handlers written out after them replace those of the same
 * channel, since later keys win.
 */
import type { Channel, Handlers, PageLoad } from '../../bridge/operations';
import { wasapiRequests } from '../../bridge/requests/wasapi';
import type { WasapiDeviceManager } from '../../morvane-native/audio';
import { createPageHoldings } from '../page-holdings';

/** The shared output stream and its voices, for pages. What a page plays ends with it. */
export function createWasapiRequests(wasapi: WasapiDeviceManager) {
  const { playback } = wasapi;
  const voices = createPageHoldings<number>(playback.nativePlaybackDestroyVoice);
  const stream = createPageHoldings<'stream'>(() => {
    // Another page may still play.
    if (voices.size === 0) playback.nativePlaybackClose();
  });

  return {
    pageGone(page: PageLoad): void {
      // Voices go first: the stream is closed only when no voice is left, and this page's own
      // would still count.
      voices.end(page);
      stream.end(page);
    },
    handlers: {
      ...answerByName(wasapiRequests, playback),
      'morvane-audio:native-playback-open'(from, deviceId) {
        stream.take(from, 'stream');
        return playback.nativePlaybackOpen(deviceId);
      },
      'morvane-audio:native-playback-load-pcm-test-buffer'(from, ...sound) {
        // The sixth argument is the voice's id, the number that destroying it takes.
        voices.take(from, sound[5]);
        return playback.nativePlaybackLoadPcmTestBuffer(...sound);
      },
      'morvane-audio:native-playback-load-startup-pcm-buffer'(from, ...sound) {
        voices.take(from, sound[5]);
        return playback.nativePlaybackLoadStartupPcmBuffer(...sound);
      },
      'morvane-audio:native-playback-destroy-voice'(_from, voiceId) {
        // Forgotten here, so that the end of the page doesn't destroy it once more.
        voices.forget(voiceId);
        return playback.nativePlaybackDestroyVoice(voiceId);
      },
      'morvane-audio:get-wasapi-status': () => wasapi.getStatus(),
      'morvane-audio:get-playback-format-profile': () => wasapi.getPlaybackFormatProfile(),
      'morvane-audio:update-native-inspector-snapshot': (_from, snapshot) =>
        wasapi.updateNativeInspectorSnapshot({ ...snapshot }),
      'morvane-audio:refresh-playback-format-profile': () => wasapi.refreshPlaybackFormatProfile(),
    } satisfies Partial<Handlers>,
  };
}

/** Answers each request of a family with the operation of its name. */
function answerByName<Name extends string, C extends Channel>(
  family: Record<Name, { channel: C }>,
  operations: Record<Name, (...sent: unknown[]) => unknown>,
): Pick<Handlers, C> {
  // Each operation is looked up when it is called, and called on `operations`, so `this` stays
  // that object.
  const handlers = (Object.keys(family) as Name[]).map((name) => [
    family[name].channel,
    (_from: PageLoad, ...sent: unknown[]) => operations[name](...sent),
  ]);
  return Object.fromEntries(handlers);
}
