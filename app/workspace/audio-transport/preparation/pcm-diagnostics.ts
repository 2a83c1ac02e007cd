import { errorText } from '../../../morvane-core/error-text';
import { fileNameOf } from '../../../morvane-core/file-address';
import { createQueue } from '../../../morvane-core/queue';
import type { Needs } from '../../services';
import type { Cue, CueFields } from '../../show-model';
import type { RequestPcmDiagnostics } from '..';
import { createDecodeCache } from './decode-cache';
import type { DecodedPcm } from './pcm';
import { getNativeAudioHybridPreparationPlan } from './preparation-plan';

/** As page and analysis know the sound of a file. */
interface Sound {
  sampleRate: number;
  channels: number;
  duration: number;
}

const SAMPLE_RATE = 48_000;
const TEST_SECONDS = 30;

export function createPcmDiagnostics(
  services: Needs<'bridge' | 'clock' | 'settings' | 'show' | 'media' | 'log'>,
): RequestPcmDiagnostics {
  const { bridge } = services;
  /** Decoded sound is large, and nobody plays this. */
  const decoder = createDecodeCache(services, undefined, 0);
  /** Files are decoded one after the other. */
  const queue = createQueue();
  /** By the address of the file. What has failed is tried again. */
  const probes = new Map<string, object | 'loading'>();

  function note(cue: Cue, fields: CueFields): void {
    const { show } = services;
    if (show.homeOf(cue)) show.edit({ unsaved: false }, (write) => write.cue(cue, fields));
  }

  function analysed(cue: Cue): object | null {
    const { media } = services;
    const analysis = media.getScan(cue)?.state === 'ready' ? media.requestAudioAnalysis(cue) : null;
    return analysis && probeOf(analysis, 'waveform-analysis-cache', services.clock.date());
  }

  function noteProbe(cue: Cue, probe: object): void {
    note(cue, {
      nativePcmProbe: { ...probe },
      nativePcmReady: true,
      nativePcmProbeStatus: 'ready',
      nativePcmProbeError: undefined,
    });
  }

  async function decode(cue: Cue, address: string): Promise<void> {
    const isPast = () => services.media.getCueAudioSrc(cue) !== address;
    try {
      const sound = await decoder.get(cue, SAMPLE_RATE);
      const probe = probeOf(sound, 'page-decoder', services.clock.date());
      if (!probe) throw new Error('There is no sound in the file.');
      probes.set(address, probe);
      if (isPast()) return;
      noteProbe(cue, probe);
      services.log(
        `Native PCM probe ready: ${fileNameOf(cue.file ?? '')} — ${sound.sampleRate} Hz / ${sound.channels} ch / ${sound.frameCount} frames`,
      );
      if (services.settings.document.audio.engine === 'wasapi-shared') await testWriter(cue, sound);
    } catch (error) {
      probes.delete(address);
      if (isPast()) return;
      note(cue, {
        nativePcmReady: false,
        nativePcmProbeStatus: 'failed',
        nativePcmProbeError: errorText(error),
      });
    }
  }

  /** Whether the native engine takes the sound. It is silent there, and gone after the reply. */
  async function testWriter(
    cue: Cue,
    { buffer, sampleRate, channels, frameCount }: DecodedPcm,
  ): Promise<void> {
    const frames = Math.min(frameCount, TEST_SECONDS * sampleRate);
    const pcm = buffer.subarray(0, frames * channels);
    const reply = await bridge.nativePlaybackLoadPcmTestBuffer(
      pcm,
      sampleRate,
      channels,
      frames,
      0,
    );
    await bridge.nativePlaybackClearPcmTestBuffer();
    note(cue, {
      nativePcmWriterTest: {
        sampleRate,
        channels,
        frameCount: frames,
        nativeWriterStatus: reply.pcmWriterStatus,
      },
      nativePcmWriterReady: reply.ok && reply.pcmTestBufferLoaded === true,
    });
  }

  return (cue) => {
    const address = services.media.getCueAudioSrc(cue);
    const { plannedMode } = getNativeAudioHybridPreparationPlan(cue, SAMPLE_RATE);
    if (cue.type !== 'Audio' || address === null || plannedMode !== 'full-file') return;
    const known = probes.get(address) ?? analysed(cue);
    if (known === 'loading') return;
    if (known) {
      probes.set(address, known);
      noteProbe(cue, known);
      return;
    }
    probes.set(address, 'loading');
    note(cue, { nativePcmReady: false, nativePcmProbeStatus: 'loading' });
    void queue(() => decode(cue, address));
  };
}

/** What shows keep of it; null when there is no sound. */
function probeOf({ sampleRate, channels, duration }: Sound, source: string, now: Date) {
  const frameCount = Math.round(duration * sampleRate);
  if (!frameCount) return null;
  return {
    status: 'ready',
    ready: true,
    sampleRate,
    channels,
    channelCount: channels,
    duration,
    frameCount,
    format: '32-bit float PCM',
    sampleFormat: 'float32',
    interleaved: false,
    createdAt: now.getTime(),
    source,
    decodeSharedWithWaveform: source === 'waveform-analysis-cache',
  };
}
