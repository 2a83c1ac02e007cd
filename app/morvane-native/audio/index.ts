/** The machine's sound as the main process uses it: whatever happens, an operation answers. */
import { loadModule } from '../load-module';
import type { AnyAsioModule } from './asio-call';
import { AsioDeviceManager } from './asio-device-manager';
import type { LeasedPcm } from './leased-pcm';
import type { AudioHost, ConnectToApplication } from './native/modules/host';
import type { WasapiModule } from './native/modules/wasapi-module';
import { WasapiDeviceManager } from './wasapi-device-manager';

export { AsioDeviceManager } from './asio-device-manager';
export { normalizeAudioDevice } from './audio-device-normalizer';
export type { LeasedPcm } from './leased-pcm';
export type { LtcOutput } from './ltc-output';
export type { DeviceChange } from './native/modules/wasapi-module';
export type { VoiceOrders } from './voice-orders';
export { WasapiDeviceManager } from './wasapi-device-manager';

/** `folder` is this one in the built application. */
export function loadNativeAudio(folder: string, leasedPcm: LeasedPcm) {
  const wasapi = loadModule<WasapiModule>(folder, 'wasapi-device-manager');
  const asio = loadModule<AnyAsioModule>(folder, 'asio-device-manager');
  const modules: Partial<ConnectToApplication>[] = [wasapi.module ?? {}, asio.module ?? {}];
  return {
    wasapiDeviceManager: new WasapiDeviceManager(wasapi, leasedPcm),
    asioDeviceManager: new AsioDeviceManager(asio, leasedPcm),
    /** Both modules share one mixer, so either of them is enough. */
    connectToApplication(host: AudioHost) {
      for (const module of modules) module.connectToApplication?.(host);
    },
    async devicesKnown() {
      await Promise.all(modules.map((module) => module.devicesKnown?.()));
    },
    /** Nothing plays afterwards. */
    async disconnectFromApplication() {
      for (const module of modules) await module.disconnectFromApplication?.();
    },
  };
}
