import { PASS_RATE as SAMPLE_RATE } from '../morvane-core/sound/passes';
import { FIRST_LEAD, type Lead } from '../morvane-core/sound/sound-output';

/** One device that plays what it is given. */
export interface Output {
  /** `ask` is called whenever the device needs another block. */
  start(ask: () => void): Promise<void>;
  stop(): Promise<void>;
  /** The frames that were asked for, interleaved. */
  play(samples: Float32Array<ArrayBuffer>): void;
  /** From now on asks for sound one block less far ahead, as far as that is possible. */
  shortenLead(): void;
  close(): void;
}

/** How far ahead of the device sound is asked for, in frames. It grows when that proves too little. */
let lead = FIRST_LEAD;

/**
 * The device may have got other channels since it was listed. Then those that it lacks aren't heard,
 * and the others stay where they belong.
 */
export async function openOutput(
  deviceId: string,
  channels: number,
  onLead: (lead: Lead) => void,
): Promise<Output> {
  const context = new AudioContext({
    sampleRate: SAMPLE_RATE,
    sinkId: deviceId,
  } as AudioContextOptions);
  context.destination.channelCount = Math.min(channels, context.destination.maxChannelCount);
  context.destination.channelInterpretation = 'discrete';
  await Promise.all([context.suspend(), context.audioWorklet.addModule('pull-worklet.js')]);
  let node: AudioWorkletNode | undefined;

  async function stop(): Promise<void> {
    node?.port.postMessage('end');
    node?.disconnect();
    node = undefined;
    await context.suspend();
  }

  return {
    async start(ask) {
      node = new AudioWorkletNode(context, 'pull', {
        numberOfInputs: 0,
        outputChannelCount: [channels],
        channelInterpretation: 'discrete',
        processorOptions: { lead },
      });
      node.port.onmessage = ({ data }: MessageEvent<'more' | Lead>) => {
        if (data === 'more') return ask();
        lead = data.lead;
        onLead(data);
      };
      node.connect(context.destination);
      await context.resume();
    },
    stop,
    play: (samples) => node?.port.postMessage(samples, [samples.buffer]),
    shortenLead: () => node?.port.postMessage('shorten-lead'),
    close: () => context.close(),
  };
}
