/** The machine's sound, as the main process uses it. */
export { AsioDeviceManager } from './asio-device-manager';
export { normalizeAudioDevice } from './audio-device-normalizer';
export { type AudioEngine, createAudioEngine } from './native/engine/audio-engine';
export type { Move } from './native/engine/held-voices';
export { voiceTelemetry } from './native/engine/voice-telemetry';
export type { Pcm } from './native/mixer/pcm-queue';
export { type DeviceChange, WasapiDeviceManager } from './wasapi-device-manager';
