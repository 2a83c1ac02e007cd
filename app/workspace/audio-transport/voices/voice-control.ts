import { errorText } from '../../../morvane-core/error-text';
import { holdDrawing } from '../../../page/once-per-frame';
import type { Needs } from '../../services';
import { reportPlaybackStartupLatency } from '../../startup-latency';
import type { Transport } from '..';
import type { OutputStream } from '../engines/stream';
import type { FollowSound } from './follow-sound';
import type { LongAudio } from './long-audio';
import type { ReadyVoice } from './ready-voice';
import type { UpdatePasses } from './update-passes';
import type { VoiceRequests } from './voice-requests';
import { change } from './voice-state';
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
  followSound: FollowSound;
  updatePasses: UpdatePasses;
  readyVoice: ReadyVoice;
}

/** A prepared cue is on its way after so long, unless a picture is drawn between its requests. */
const PREPARED_START_MS = 12;

/** What playback does with the sound of a running cue. */
export function createVoiceControl(
  services: Needs<'bridge' | 'clock' | 'playback' | 'show' | 'transport' | 'watchdogLog'>,
  { stream, voices, requests, longAudio, followSound, updatePasses, readyVoice }: Parts,
): VoiceControl {
  const { bridge, clock } = services;

  /** Has the engine play the voice or not, as its state says from now on. */
  async function set(voice: CueVoice, wishes: Parameters<typeof change>[1]): Promise<void> {
    const { plays } = voice.state;
    voice.state = change(voice.state, wishes);
    if (voice.state.plays === plays) return;
    await (plays ? requests.pause(voice) : requests.start([voice]));
    note(voice, plays ? 'native-voice-paused' : 'native-voice-resumed');
  }

  /** The voice is where it should be, and playback's clock goes by what is heard. */
  function goOnFrom(voice: CueVoice, seconds: number): void {
    if (voice.state.sought || voice.stay.ended) return;
    services.playback.setMediaSeconds(voice.active, seconds);
    followSound(voice);
    updatePasses(voice);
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
        if (isOfCue) updatePasses(voice);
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
        const paused = voice.active.pausedAt !== null;
        voice.state = change(voice.state, { released: true, paused });
      }
      const sounding = released.filter(({ state }) => state.plays);
      if (sounding.length === 0) return;
      await requests.start(sounding);
      for (const voice of sounding) {
        if (!voice.state.plays || voice.holdings.ended) continue;
        goOnFrom(voice, voice.startSeconds);
        reportStart(voice);
      }
    },

    async pause(active) {
      const voice = voices.get(active);
      if (!voice) return;
      voice.endTimer();
      await set(voice, { paused: true });
    },

    async resume(active) {
      const voice = voices.get(active);
      if (!voice) return;
      const { stay } = voice;
      await set(voice, { paused: false });
      // One that is on its way to another place sounds from there on, once it is there.
      if (!voice.state.plays || voice.state.sought) return;
      const seconds = await requests.position(voice);
      if (voice.state.plays && !stay.ended) goOnFrom(voice, seconds);
    },

    async seek(active, seconds) {
      const voice = voices.get(active);
      if (!voice) return;
      voice.endTimer();
      voice.leave();
      const { stay } = voice;
      voice.state = change(voice.state, { sought: true });
      const entry = voice.entryAt(seconds);
      let at = entry.startSeconds;
      try {
        await longAudio.bring(voice, entry);
        if (stay.ended) return;
        Object.assign(voice, entry);
        await requests.setPasses(voice, entry.passes, at);
        note(voice, 'native-voice-seeked', { seconds: at });
      } catch (error) {
        if (stay.ended) return;
        note(voice, 'global-playback-seek-failed', { seconds, error: errorText(error) });
        // The sound is where it was, or gone altogether.
        at = await requests.position(voice).catch(() => at);
      }
      if (stay.ended) return;
      const begun = set(voice, { sought: false });
      goOnFrom(voice, at);
      await begun;
    },

    async getSeconds(active) {
      const voice = voices.get(active);
      if (!voice?.state.released || voice.state.sought) return null;
      const { stay } = voice;
      // A device that is gone has nothing to tell.
      const place = await requests.place(voice).catch(() => null);
      return place && !place.through && !stay.ended ? place.seconds : null;
    },

    releaseLoop(active) {
      const voice = voices.get(active);
      if (voice) updatePasses(voice);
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
