import type {
  FromSoundOutput,
  SoundOutputWindow,
  ToSoundOutput,
} from '../morvane-core/sound/sound-output';
import { listDevices } from './devices';
import { type Output, openOutput } from './output';

const { address, protocols } = (window as unknown as SoundOutputWindow).mixer;
const socket = new WebSocket(address, protocols);
socket.binaryType = 'arraybuffer';
const tell = (message: FromSoundOutput) => socket.send(JSON.stringify(message));

const LOOK_MS = 1000;

let output: Output | null = null;
let last = Promise.resolve();

async function carryOut(order: ToSoundOutput): Promise<void> {
  try {
    switch (order.do) {
      case 'open':
        output?.close();
        output = null;
        output = await openOutput(order.deviceId, order.channels, tell);
        return tell({ opened: true });
      case 'start':
        await output?.start(() => socket.send(Uint32Array.of(order.number)));
        return tell({ started: true });
      case 'stop':
        return output?.stop();
      case 'shorten-lead':
        return output?.shortenLead();
      case 'close':
        output?.close();
        output = null;
    }
  } catch (error) {
    tell({ failed: error instanceof Error ? error.message : String(error) });
  }
}

async function tellDevices(): Promise<void> {
  tell({ devices: await listDevices() });
}

socket.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) => {
  if (typeof data === 'string') last = last.then(() => carryOut(JSON.parse(data)));
  else output?.play(new Float32Array(data));
};
socket.onopen = () => {
  tellDevices();
  navigator.mediaDevices.addEventListener('devicechange', tellDevices);
  // Linux tells the browser nothing of a sound server's devices: it sees a change when it looks.
  if (navigator.platform.startsWith('Linux')) {
    setInterval(() => navigator.mediaDevices.enumerateDevices(), LOOK_MS);
  }
};
socket.onclose = () => output?.close();
