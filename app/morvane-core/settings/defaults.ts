import type { MidiAssignment, ShortcutAction } from '../shortcuts';
import type { SettingsDocument } from './document';

/** What a fresh installation starts with. */
export function defaultSettings(defaultProjectFolder = ''): SettingsDocument {
  return {
    schemaVersion: 2,
    interface: {
      theme: 'dark',
      accentColor: 'Tavolen Blue',
      language: 'en',
      showMasterVolume: true,
    },
    project: { defaultProjectFolder, recentProjects: [] },
    confirmations: { deleteCue: true, closeUnsavedProject: true, stopAllRunningCues: true },
    recovery: { autoRecovery: true, intervalMinutes: 5 },
    systemProtection: { preventSystemSleep: true },
    updates: { currentVersion: 'Tavolen v1.1.0' },
    playback: {
      defaultPlaybackMode: 'play-once',
      autoContinue: false,
      stopPreviousCue: false,
      endOfCueAction: 'stop',
      loopPlaylist: false,
      preloadNextCue: true,
      defaultGroupMode: 'all',
      allowMultipleRunningCues: true,
      stopCuesOnProjectClose: true,
      stopCuesOnExit: true,
    },
    shortcuts: {
      midiInputId: '',
      midiInputName: '',
      keyboard: {
        go: 'Space',
        pause: 'P',
        stop: 'Shift+Escape',
        stopAll: 'Escape',
        nextCue: 'ArrowDown',
        previousCue: 'ArrowUp',
        undo: 'Ctrl+Z',
        redo: 'Ctrl+Y',
      },
      midi: noMidiShortcuts(),
    },
    cueDefaults: {
      fade: { fadeIn: 0, fadeOut: 0, stopFade: 0.5 },
      routing: { audioOutput: 'default', videoOutput: 'Main Output' },
    },
    performance: {
      cache: {
        waveformCache: true,
        videoCache: true,
        thumbnailCache: true,
        maxCacheSizeMb: 1024,
      },
      graphics: { gpuAcceleration: true, hardwareDecoding: true },
      processing: { backgroundProcessing: true },
    },
    network: {
      profiles: [
        {
          id: 'main-network',
          name: 'Main Network',
          enabled: true,
          isDefault: true,
          adapterId: 'automatic',
          localIp: 'auto',
          osc: {
            receive: true,
            inputPort: 8000,
            send: false,
            outputHost: '127.0.0.1',
            outputPort: 9000,
          },
          discovery: { enabled: false },
          remoteAccess: { enabled: false, port: 8080 },
          allowedDevices: { mode: 'local-network', manualAllowList: [], trustedDeviceIds: [] },
        },
      ],
    },
    control: {
      osc: { enabled: true, receive: true, send: false },
      midi: { enabled: true, input: 'None', output: 'None' },
      timecode: { enabled: true, source: 'Internal', frameRate: '30', send: true },
      remote: { enabled: false, mode: 'Local Only' },
      externalTriggers: { enabled: true, armedOnly: false },
    },
    advanced: {
      logging: { enableLogging: false },
      diagnostics: { systemInformation: true, audioDevices: true, videoDevices: true },
      developer: { developerMode: false, debugMessages: false },
      maintenance: { resetSettings: false, restoreDefaults: false },
    },
    audio: {
      outputProfiles: [
        {
          id: 'default-output',
          name: 'Default',
          driverType: 'Windows',
          systemDevice: 'Default Audio Device',
          systemDeviceId: 'default',
          sampleRate: 48000,
          bufferSize: 256,
          outputChannels: 2,
          isDefault: true,
          status: 'Ready',
        },
      ],
      inputProfiles: [
        {
          id: 'default-input',
          name: 'Default',
          driverType: 'Windows',
          systemDevice: 'Default Input Device',
          systemDeviceId: 'default',
          sampleRate: 48000,
          bufferSize: 256,
          inputChannels: 2,
          isDefault: true,
          status: 'Ready',
        },
      ],
      monitoring: { enableMasterVuMeter: true, showClippingIndicator: true },
      engine: 'wasapi-shared',
    },
    video: {
      outputProfiles: [
        {
          id: 'default-video-output',
          name: 'Main Output',
          display: 'Display 1',
          resolution: '1920x1080',
          refreshRate: 60,
          fullscreen: true,
          isDefault: true,
          status: 'Ready',
          masks: [],
          zones: [],
          layers: [],
        },
      ],
      renderingDevice: 'automatic',
      testPattern: { enabled: false, pattern: 'Tavolen Grid' },
    },
  };
}

function noMidiShortcuts(): Record<ShortcutAction, MidiAssignment> {
  const none = (): MidiAssignment => ({
    deviceId: '',
    deviceName: '',
    type: '',
    channel: 0,
    number: 0,
  });
  return {
    go: none(),
    pause: none(),
    stop: none(),
    stopAll: none(),
    nextCue: none(),
    previousCue: none(),
    undo: none(),
    redo: none(),
  };
}
