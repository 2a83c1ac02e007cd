/*
 * Draws the editor of one audio output or input as a lit-html template and keeps no state of its
 * own. What it shows is worked out from the needs passed in, and what the operator changes goes
 * back through their callbacks, so a new value shows once the caller draws again. The status is
 * settled early because its readiness also decides the endpoint text and the mark behind the
 * channel count.
 */
import { html, nothing } from 'lit-html';
import { BUFFER_SIZES, SAMPLE_RATES } from '../../morvane-core/settings/audio-profiles';
import type { AudioEngine, AudioProfile } from '../../morvane-core/settings/profiles';
import { cleanAudioPhysicalDeviceName } from '../../morvane-core/sound/device-names';
import { choiceField, shownField, textField } from '../fields';
import { asioStatus, type StatusLine } from './asio-binding';
import { type AudioDeviceOption, deviceState } from './device-options';
import type { AudioDevices } from './device-scan';
import { channelsOf, formatProfileOutputLatency, type Profile, type ProfileType } from './profiles';

interface CardNeeds {
  type: ProfileType;
  profile: Profile;
  engine: AudioEngine;
  /**
   * Must hold the entries of `deviceOptions` themselves: `deviceState` knows the scanning entry by
   * identity, so a copy of it would read as no device or an offline one.
   */
  options: readonly AudioDeviceOption[];
  devices: AudioDevices;
  /**
   * The callback gets a writable profile; the one above is read-only.
   */
  edit(change: (profile: AudioProfile) => void): void;
  chooseDevice(option: AudioDeviceOption): void;
  openControlPanel(): void;
}

/** The editor of one audio profile. */
export function drawProfileCard(needs: CardNeeds) {
  const { type, profile, engine, options, edit, chooseDevice } = needs;
  const isAsio = engine === 'asio';
  const word = type === 'output' ? 'Output' : 'Input';
  // Without a latency told by the profile or its probe, 256 frames at 48000 Hz give "5.3 ms". An
  // input shows none.
  const latency = type === 'output' ? formatProfileOutputLatency(profile) : '';
  const status = statusOf(needs);
  const detected = status.isReady ? 'Detected by Windows' : 'Not detected';
  // Unknown endpoint fields are stored as empty strings, so `||` is needed here: `??` would stop
  // at the first of them.
  const endpoint = isAsio
    ? 'ASIO Driver'
    : profile.endpointType || profile.endpointName || detected;
  // The profile keeps the channels of a device that is away.
  const channels = `${profile[channelsOf[type]] ?? 0}${status.isReady ? ' (Detected)' : ''}`;
  // A rate outside the standard ones joins the choices, else the field would show nothing chosen.
  // Zero or a missing rate is left out.
  const rates = new Set([...SAMPLE_RATES, profile.sampleRate].filter((rate) => rate > 0));
  return html`<section class="fields">
    <h2>${word} Configuration</h2>
    ${textField({
      label: 'Profile Name',
      isName: true,
      value: profile.name,
      longest: 60,
      write: (name) =>
        edit((profile) => {
          profile.name = name;
        }),
    })}
    ${shownField('Driver Type', isAsio ? 'ASIO' : 'Windows')}
    ${choiceField({
      label: isAsio ? 'ASIO Driver' : 'Device',
      value: profile.systemDeviceId,
      choices: options.map((option) => [option.deviceId, optionText(option, isAsio)]),
      disabled: options.every(({ status }) => status === 'Scanning'),
      write(deviceId) {
        const chosen = options.find((option) => option.deviceId === deviceId);
        if (chosen) chooseDevice(chosen);
      },
    })}
    ${isAsio ? drawControlPanelButton(needs) : nothing}
    ${choiceField({
      label: 'Sample Rate',
      value: profile.sampleRate,
      choices: [...rates].sort((a, b) => a - b).map((rate) => [rate, `${rate} Hz`]),
      write: (rate) =>
        edit((profile) => {
          profile.sampleRate = rate;
        }),
    })}
    ${choiceField({
      label: 'Buffer Size',
      value: profile.bufferSize,
      choices: BUFFER_SIZES.map((size) => [size, `${size} Samples`]),
      write: (size) =>
        edit((profile) => {
          profile.bufferSize = size;
          profile.requestedBufferSize = size;
        }),
    })}
    ${shownField(`${word} Channels`, channels)}
    ${shownField('Endpoint', html`<span data-i18n-ignore>${endpoint} ${latency}</span>`)}
    ${shownField('Status', drawStatus(status))}
  </section>`;
}

function drawControlPanelButton({ devices, openControlPanel }: CardNeeds) {
  const button = html`<button
    type="button"
    ?disabled=${!devices.hasControlPanel}
    title=${
      devices.hasControlPanel
        ? 'Open the selected ASIO driver configuration panel.'
        : 'ASIO driver control panel not available yet.'
    }
    @click=${openControlPanel}
  >ASIO Configuration...</button>`;
  return shownField('ASIO Setup', button);
}

/**
 * An absent device stays in the list, marked such as "Desk (Offline)".
 */
function optionText({ label, status }: AudioDeviceOption, isAsio: boolean): string {
  const name = isAsio ? label : cleanAudioPhysicalDeviceName(label);
  return status === 'Offline' ? `${name} (${status})` : name;
}

function statusOf({ type, profile, engine, options, devices }: CardNeeds): StatusLine {
  const state = deviceState(options, profile);
  // Settled before the engines part ways, so `asioStatus` is asked only about a driver that is
  // present or a profile without one.
  if (state === 'Scanning' || state === 'Offline') {
    return { isReady: false, text: state, detail: '' };
  }
  if (engine === 'asio') {
    const { found } = devices;
    return asioStatus(profile, type, found.kind === 'drivers' ? found.drivers : []);
  }
  return state === 'Ready'
    ? { isReady: true, text: 'Connected', detail: '' }
    : { isReady: false, text: state, detail: '' };
}

function drawStatus({ isReady, text, detail }: StatusLine) {
  // An empty detail drops its separating dot as well.
  return html`<span class=${isReady ? 'signal-ready' : 'signal-problem'}>● ${text}</span>${
    detail ? html`<span data-i18n-ignore> • ${detail}</span>` : nothing
  }`;
}
