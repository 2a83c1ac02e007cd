import type { Handlers, PageLoad } from '../../bridge/operations';
import { wasapiRequests } from '../../bridge/requests/wasapi';
import type { WasapiDeviceManager } from '../../morvane-native/audio';
import { createPageHoldings } from '../page-holdings';
import { answerByName } from './answer-by-name';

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
        voices.take(from, sound[5]);
        return playback.nativePlaybackLoadPcmTestBuffer(...sound);
      },
      'morvane-audio:native-playback-load-startup-pcm-buffer'(from, ...sound) {
        voices.take(from, sound[5]);
        return playback.nativePlaybackLoadStartupPcmBuffer(...sound);
      },
      'morvane-audio:native-playback-destroy-voice'(_from, voiceId) {
        voices.forget(voiceId);
        return playback.nativePlaybackDestroyVoice(voiceId);
      },
      'morvane-audio:get-wasapi-status': () => wasapi.getStatus(),
      'morvane-audio:get-playback-format-profile': () => wasapi.getPlaybackFormatProfile(),
      'morvane-audio:update-native-inspector-snapshot': (_from, snapshot) =>
        wasapi.updateNativeInspectorSnapshot(snapshot),
      'morvane-audio:refresh-playback-format-profile': () => wasapi.refreshPlaybackFormatProfile(),
    } satisfies Partial<Handlers>,
  };
}
