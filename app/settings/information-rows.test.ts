import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { AudioDiagnostics, VideoDiagnostics } from '../bridge/requests/diagnostics';
import { audioRows, copyTextOf, videoRows } from './information-rows';

test('the operator reads and copies what was found, and what is not known', () => {
  const display = {
    name: '',
    resolution: '1920x1080',
    refreshRate: null,
    scaleFactor: 1,
    primary: true,
  };
  const video: VideoDiagnostics = {
    gpuAcceleration: true,
    hardwareDecoding: false,
    renderingDevice: 'automatic',
    outputs: [],
    displays: [{ ...display, name: 'Booth', refreshRate: 60 }, display],
  };
  assert.equal(
    copyTextOf(videoRows(video)),
    `GPU Acceleration: Enabled
Hardware Decoder: Disabled
Rendering Device: automatic
Detected Displays: Booth: 1920x1080 @ 60 Hz
Display 2: 1920x1080
Video Outputs: None configured`,
  );

  const audio = { sampleRate: null, bufferSize: 256, outputChannels: null, inputChannels: 2 };
  const devices = {
    wasapiAvailable: false,
    wasapiDevices: [],
    asioAvailable: true,
    asioDrivers: [],
  };
  const rowsAt = (playbackStartupLatencyMs: number | null) =>
    Object.fromEntries(
      audioRows({
        ...audio,
        ...devices,
        warnings: ['One', 'Two'],
        playbackStartupLatencyMs,
      } as unknown as AudioDiagnostics),
    );
  const rows = rowsAt(12.34);
  assert.deepEqual(
    ['Sample Rate', 'Buffer Size', 'Output Channels', 'WASAPI', 'ASIO', 'Warnings'].map(
      (label) => rows[label],
    ),
    ['Unavailable', '256 samples', 'Unavailable', 'Unavailable', '0 driver(s)', 'One\nTwo'],
  );
  assert.deepEqual(
    [12.34, 0, null].map((latency) => rowsAt(latency)['Playback Startup Latency']),
    ['12.3 ms', '0.0 ms', 'Not measured'],
  );
});
