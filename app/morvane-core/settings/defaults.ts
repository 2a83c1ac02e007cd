import { blankMidi, defaultKeyboard, forEachAction } from '../control/shortcuts';
import type { DeepReadonly } from '../deep-readonly';
import { SETTINGS_VERSION, type SettingsDocument } from './document';
import { initialValues } from './kinds';
import { PLAIN_SETTINGS } from './plain-settings';
import type {
  AudioProfile,
  MidiProfile,
  NetworkProfile,
  VideoOutputProfile,
  VideoZone,
} from './profiles';

/** What a fresh installation starts with. */
export function defaultSettings(defaultProjectFolder = ''): SettingsDocument {
  const plain = initialValues(PLAIN_SETTINGS);
  return {
    schemaVersion: SETTINGS_VERSION,
    startup: {},
    ...plain,
    project: { ...plain.project, defaultProjectFolder },
    shortcuts: {
      midiInputId: '',
      midiInputName: '',
      keyboard: { ...defaultKeyboard },
      midi: forEachAction(blankMidi),
    },
    network: { profiles: [defaultNetworkProfile()] },
    control: { ...plain.control, midi: { enabled: true, input: 'None', output: 'None' } },
    audio: {
      ...plain.audio,
      engine: 'wasapi-shared',
      outputProfiles: [defaultAudioProfile('output')],
      inputProfiles: [defaultAudioProfile('input')],
    },
    video: { ...plain.video, outputProfiles: [defaultVideoOutput()] },
  };
}

export function defaultAudioProfile(type: 'output' | 'input'): AudioProfile {
  return {
    id: `default-${type}`,
    name: 'Default',
    driverType: 'Windows',
    systemDevice: type === 'output' ? 'Default Audio Device' : 'Default Input Device',
    systemDeviceId: 'default',
    sampleRate: 48000,
    bufferSize: 256,
    [`${type}Channels`]: 2,
    isDefault: true,
    status: 'Ready',
  };
}

export function defaultVideoOutput(): VideoOutputProfile {
  return {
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
  };
}

export function defaultNetworkProfile(): NetworkProfile {
  return {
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
  };
}

/** A MIDI device that is still to be chosen. */
export function defaultMidiProfile(): MidiProfile {
  return {
    id: 'default-midi',
    name: 'Default',
    enabled: true,
    isDefault: true,
    inputId: '',
    inputName: 'None',
    outputId: '',
    outputName: 'None',
    receive: true,
    send: false,
  };
}

/**
 * A fresh installation as the settings window shows it: with a MIDI profile, and a zone on its
 * output. In `defaultSettings` they would fill the gaps of older documents, and hide a single MIDI
 * device or give an output a zone of the wrong size.
 */
export const DEFAULT_SETTINGS: DeepReadonly<Omit<SettingsDocument, 'schemaVersion'>> =
  settingsWindowDefaults();

function settingsWindowDefaults(): Omit<SettingsDocument, 'schemaVersion'> {
  const { schemaVersion: _, ...settings } = defaultSettings();
  settings.control.midi = { activeProfileId: 'default-midi', profiles: [defaultMidiProfile()] };
  for (const output of settings.video.outputProfiles) output.zones = [defaultVideoZone()];
  return settings;
}

/** A zone over the whole output, at its place in the output's list. */
export function defaultVideoZone(at = 0, width = 1920, height = 1080): VideoZone {
  return {
    id: `zone-${at + 1}`,
    name: `Zone ${at + 1}`,
    x: 0,
    y: 0,
    width,
    height,
    visible: true,
    fitMode: 'fit',
    geometryMode: 'transform',
    meshRows: 0,
    meshCols: 0,
    meshPoints: [],
    zIndex: 1,
    masks: [],
  };
}
