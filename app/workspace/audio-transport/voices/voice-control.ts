import { errorText } from '../../../morvane-core/error-text';
import { holdDrawing } from '../../../page/once-per-frame';
import type { Needs } from '../../services';
import { reportPlaybackStartupLatency } from '../../startup-latency';
import type { Transport } from '..';
import type { OutputStream } from '../engines/stream';
import type { Cycle } from './cycle';
import type { LongAudio } from './long-audio';
import type { ReadyVoice } from './ready-voice';
import type { VoiceRequests } from './voice-requests';
import type { CueVoice, Voices } from './voices';

type VoiceControl = Pick<
  Transport,
  | 'startNative'
  | 'release'
  | 'pause'
  | 'resume'
  | 'seek'
  | 'getSeconds'
  | 'releaseLoop'
  | 'finalizeNativeAudioPlayback'
>;

interface Parts {
  stream: OutputStream;
  voices: Voices;
  requests: VoiceRequests;
  longAudio: LongAudio;
  cycle: Cycle;
  readyVoice: ReadyVoice;
}

/** A prepared cue is on its way after so long, unless a picture is drawn between its requests. */
const PREPARED_START_MS = 12;

/** What playback does with the sound of a running cue. */
export function createVoiceControl(
  services: Needs<'bridge' | 'clock' | 'playback' | 'show' | 'transport' | 'watchdogLog'>,
  { stream, voices, requests, longAudio, cycle, readyVoice }: Parts,
): VoiceControl {
  const { bridge, clock } = services;

  /** Playback's clock goes by what is heard. */
  function goOnFrom(voice: CueVoice, seconds: number): void {
    services.playback.setMediaSeconds(voice.active, seconds);
    cycle.arm(voice);
    longAudio.follow(voice);
  }

  function finalize(voice: CueVoice): Promise<void> {
    voices.end(voice);
    return voice.gone;
  }

  /** For the diagnostic log. */
  function note({ active, engine, id }: CueVoice, event: string, more?: object): void {
    const { id: cueId, number: cueNumber } = active.cue;
    const details = { activeId: active.id, cueId, cueNumber, engine, nativeVoiceId: id };
    services.watchdogLog(event, { ...details, ...more });
  }

  /** For diagnostics; nothing waits for it. */
  function reportStart(voice: CueVoice): void {
    const { active, engine, startedAt } = voice;
    const selected = engine === 'asio' ? 'asio' : 'wasapi-shared';
    reportPlaybackStartupLatency(services, active, selected, startedAt);
    const { name: device } = stream.device ?? {};
    note(voice, 'audio-authority-native-started', { device, sampleRate: stream.sampleRate });
    if (engine === 'asio') return;
    const { id: cueId, name: cueName } = active.cue;
    bridge.setNativeWasapiAuthorityReady(true, { cueId, cueName });
  }

  return {
    async startNative(active, atSeconds) {
      holdDrawing(clock, PREPARED_START_MS);
      const voice = voices.create(active, stream.engine, clock.now());
      const stopListening = services.show.onChange((changes) => {
        const isOfCue = changes.some(
          (change) => change.what === 'cue' && change.cue === active.cue,
        );
        if (isOfCue) cycle.update(voice);
      });
      voice.holdings.own(stopListening);
      try {
        await readyVoice(voice, atSeconds);
      } catch (error) {
        note(voice, 'native-start-failed', { error: errorText(error) });
        await finalize(voice);
        throw error;
      }
    },

    async release(ready) {
      const released = ready.flatMap((active) => voices.get(active) ?? []);
      for (const voice of released) {
        voice.released = true;
        voice.paused = voice.active.pausedAt !== null;
      }
      const sounding = released.filter((voice) => voice.sounds);
      if (sounding.length === 0) return;
      await requests.start(sounding);
      for (const voice of sounding) {
        if (!voice.sounds || voice.holdings.ended) continue;
        goOnFrom(voice, voice.startSeconds);
        cycle.update(voice);
        reportStart(voice);
      }
    },

    async pause(active) {
      const voice = voices.get(active);
      if (!voice) return;
      voice.paused = true;
      voice.endTimer();
      if (!voice.released) return;
      await requests.pause(voice);
      note(voice, 'native-voice-paused');
    },

    async resume(active) {
      const voice = voices.get(active);
      if (!voice) return;
      voice.paused = false;
      if (!voice.released) return;
      await requests.start([voice]);
      note(voice, 'native-voice-resumed');
      const seconds = await requests.position(voice);
      if (voice.sounds && !voice.holdings.ended) goOnFrom(voice, seconds);
    },

    async seek(active, seconds) {
      const voice = voices.get(active);
      if (!voice) return;
      voice.endTimer();
      voice.moves += 1;
      const { moves, passes, heard } = voice;
      const isPast = () => voice.moves !== moves || voice.holdings.ended;
      voice.enter(seconds);
      try {
        await longAudio.bring(voice, voice.startSeconds);
        if (isPast()) return;
        await requests.setPasses(voice, voice.passes, voice.startSeconds);
        note(voice, 'native-voice-seeked', { seconds: voice.startSeconds });
        if (!isPast()) goOnFrom(voice, voice.startSeconds);
      } catch (error) {
        if (isPast()) return;
        Object.assign(voice, { passes, heard });
        // The sound is where it was.
        note(voice, 'global-playback-seek-failed', { seconds, error: errorText(error) });
        goOnFrom(voice, await requests.position(voice));
      }
    },

    async getSeconds(active) {
      const voice = voices.get(active);
      if (!voice?.released) return null;
      // A device that is gone has nothing to tell.
      const place = await requests.place(voice).catch(() => null);
      return place && !place.through && !voice.holdings.ended ? place.seconds : null;
    },

    releaseLoop(active) {
      const voice = voices.get(active);
      if (voice) cycle.update(voice);
    },

    async finalizeNativeAudioPlayback(active) {
      const voice = voices.get(active);
      if (!voice) return;
      await finalize(voice);
      note(voice, 'native-audio-playback-finalized');
      services.transport.scheduleNativeAudioPreparationCandidates('playback-finalized');
    },
  };
}
