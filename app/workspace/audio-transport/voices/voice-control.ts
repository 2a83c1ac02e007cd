import { errorText } from '../../../morvane-core/error-text';
import { drawAgain, holdDrawing } from '../../../page/once-per-frame';
import type { ActiveCue } from '../../playback';
import type { Needs } from '../../services';
import { reportPlaybackStartupLatency } from '../../startup-latency';
import type { Transport } from '..';
import type { OutputStream } from '../engines/output-stream';
import type { FollowSound } from './follow-sound';
import type { LongAudio } from './long-audio';
import type { ReadyVoice } from './ready-voice';
import { createSeekVoices } from './seek-voices';
import type { UpdatePasses } from './update-passes';
import type { VoiceRequests } from './voice-requests';
import { change } from './voice-state';
import type { CueVoice, Voices } from './voices';

type VoiceControl = Pick<
  Transport,
  | 'startNative'
  | 'begin'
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

/**
 * Prepared cues sound sooner when nothing is drawn between their requests: eight stems by a third. A
 * card that comes so much later is noticed by nobody.
 */
const LONGEST_WITHOUT_DRAWING_MS = 60;

/** What playback does with the sound of a running cue. */
export function createVoiceControl(
  services: Needs<'bridge' | 'clock' | 'playback' | 'show' | 'transport' | 'watchdogLog'>,
  { stream, voices, requests, longAudio, followSound, updatePasses, readyVoice }: Parts,
): VoiceControl {
  const { bridge, clock } = services;

  const voicesOf = (actives: readonly ActiveCue[]) =>
    actives.flatMap((active) => voices.get(active) ?? []);

  /** Has the engine play these voices or not, as their states say from now on: all on one frame. */
  async function setPaused(voices: readonly CueVoice[], paused: boolean): Promise<void> {
    const changed = voices.filter((voice) => {
      const { plays } = voice.state;
      voice.state = change(voice.state, { paused });
      return voice.state.plays !== plays;
    });
    await (paused ? requests.pause(changed) : requests.start(changed));
    for (const voice of changed) note(voice, `native-voice-${paused ? 'paused' : 'resumed'}`);
  }

  /** The voice was told to go on from this second. The page may be busy, and hear late that it does. */
  function setClock({ active, state }: CueVoice, seconds: number): void {
    // A voice that waits has no time yet.
    if (state.begun) services.playback.setMediaSeconds(active, seconds);
  }

  /** The voice is where it should be. */
  function goOn(voice: CueVoice): void {
    if (voice.state.sought || voice.stay.ended) return;
    followSound(voice);
    updatePasses(voice);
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
    const { id: cueId, name: cueName } = active.cue;
    bridge.setNativeWasapiAuthorityReady(true, { cueId, cueName });
  }

  return {
    async startNative(active, atSeconds) {
      holdDrawing(clock, LONGEST_WITHOUT_DRAWING_MS);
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

    async begin(ready) {
      const begun = voicesOf(ready);
      for (const voice of begun) {
        const paused = voice.active.pausedAt !== null;
        voice.state = change(voice.state, { begun: true, paused });
      }
      const sounding = begun.filter(({ state }) => state.plays);
      if (sounding.length === 0) return;
      const started = requests.start(sounding);
      for (const voice of sounding) setClock(voice, voice.startSeconds);
      drawAgain(clock);
      await started;
      for (const voice of sounding) {
        if (!voice.state.plays || voice.holdings.ended) continue;
        goOn(voice);
        longAudio.follow(voice);
        reportStart(voice);
      }
    },

    async pause(actives) {
      const paused = voicesOf(actives);
      for (const voice of paused) voice.endTimer();
      await setPaused(paused, true);
    },

    async resume(actives) {
      const resumed = voicesOf(actives).map((voice) => ({ voice, stay: voice.stay }));
      await setPaused(
        resumed.map(({ voice }) => voice),
        false,
      );
      for (const { voice, stay } of resumed) {
        // A voice that is on its way to another place sounds from there on, once it is there.
        if (!voice.state.plays || voice.state.sought || stay.ended) continue;
        goOn(voice);
        longAudio.follow(voice);
      }
    },

    seek: createSeekVoices({ clock, voices, requests, longAudio, setClock, goOn, note }),

    async getSeconds(active) {
      const voice = voices.get(active);
      if (!voice?.state.begun || voice.state.sought) return null;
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
