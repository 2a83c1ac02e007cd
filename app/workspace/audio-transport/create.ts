import type { Needs } from '../services';
import type { Transport } from '.';
import { createOutputStream } from './engines/output-stream';
import { Holdings } from './holdings';
import { openPageSound } from './page-sound';
import { createAheadOfGo } from './preparation/ahead-of-go';
import { createDecodeCache } from './preparation/decode-cache';
import { formatPreparationReport } from './preparation/diagnostics-report';
import { createMainDecoder } from './preparation/main-decoder';
import { notePcmProbe } from './preparation/pcm-probe';
import { createFollowSound } from './voices/follow-sound';
import { createLoadVoice } from './voices/load-voice';
import { createLongAudio } from './voices/long-audio';
import { createReadyVoice } from './voices/ready-voice';
import { createUpdatePasses } from './voices/update-passes';
import { createVoiceControl } from './voices/voice-control';
import { createVoiceRequests } from './voices/voice-requests';
import { Voices } from './voices/voices';

export function createTransport(
  services: Needs<
    | 'bridge'
    | 'clock'
    | 'settings'
    | 'show'
    | 'playback'
    | 'transport'
    | 'mixer'
    | 'media'
    | 'control'
    | 'log'
    | 'watchdogLog'
  >,
): Transport {
  const voices = new Voices();
  const requests = createVoiceRequests(services);
  const decoder = createMainDecoder(services);
  const stream = createOutputStream(services);
  const followSound = createFollowSound(services, requests);
  const longAudio = createLongAudio(services, decoder, requests, followSound);
  const updatePasses = createUpdatePasses(services, requests, longAudio, followSound);
  const aheadOfGo = createAheadOfGo(services, decoder, stream);
  const decodeCache = createDecodeCache(services);
  const readyVoice = createReadyVoice(services, {
    stream,
    decoder,
    decodeCache,
    loadVoice: createLoadVoice(services, requests, longAudio),
    aheadOfGo,
  });

  return {
    getCuePlaybackAuthority: () =>
      services.settings.document.audio.engine === 'standard' ? 'standard' : 'native',
    ...createVoiceControl(services, {
      stream,
      voices,
      requests,
      longAudio,
      followSound,
      updatePasses,
      readyVoice,
    }),
    getVoice(active) {
      const voice = voices.get(active);
      return voice?.loaded ? voice : null;
    },
    openPageSound: (cue) => openPageSound(services, cue, decoder, decodeCache),

    followShow: aheadOfGo.followShow,
    scheduleNativeAudioPreparationCandidates: aheadOfGo.scheduleNativeAudioPreparationCandidates,
    reserveLaunch: aheadOfGo.reserveLaunch,
    releaseAllNativeAudioPreparations: aheadOfGo.releaseAllNativeAudioPreparations,
    initializeNativeAudioPreparationAfterProjectLoad:
      aheadOfGo.initializeNativeAudioPreparationAfterProjectLoad,

    notePcmProbe: (cue) => notePcmProbe(services, cue),
    getPreparations: () =>
      aheadOfGo.held.map(({ cue, state, error, plan }) => ({ cueId: cue.id, state, error, plan })),
    async getPreparationReport() {
      const reply = await services.bridge.getNativeAudioPreparationStats();
      const stats = reply.ok ? reply.result : { error: reply.error.message };
      return formatPreparationReport(aheadOfGo.held, stats);
    },

    holdStream() {
      const holdings = new Holdings();
      const ready = stream.join('', holdings).then(() => stream.engine);
      return { ready, end: () => holdings.end() };
    },
    invalidateAudioRuntimeReady: stream.invalidate,
    async closeStream() {
      voices.endAll();
      decodeCache.clear();
      await stream.close();
    },
    async hardResetAsioRuntime(reason) {
      const { ok, ...result } = await services.bridge.stopAsioStream();
      const attempts = [{ name: 'stopAsioStream', ok, result }];
      services.watchdogLog('asio-hard-reset-runtime', { reason, attempts });
    },
  };
}
