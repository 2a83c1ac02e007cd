import type { AnyRecord } from '../../bridge/request';
import type {
  AsioControlPanel,
  AsioDriverRequest,
  AsioProbe,
  AsioSnapshot,
} from '../../bridge/requests/asio';
import type {
  AsioDriver,
  AsioOutputFoundation,
  AsioStatus,
} from '../../bridge/requests/audio-devices';
import { errorText } from '../../morvane-core/error-text';
import type { LoadedModule } from '../load-module';
import { type AnyAsioModule, type AsioCall, createAsioCall, failureWords } from './asio-call';
import { normalizeDriverRequest, outputFoundationOf } from './asio-outputs';
import { type AsioProofs, createAsioProofs } from './asio-proofs';
import { type AsioStreamControl, createAsioStream } from './asio-stream';
import { type AsioVoices, createAsioVoices } from './asio-voices';
import type { LeasedPcm } from './leased-pcm';
import { createLtcOutput, type LtcOutput } from './ltc-output';
import { createVoiceOrders, type VoiceOrders } from './voice-orders';

const PHASE = 'ASIO direct cue playback';

const openingPanel = {
  ...failureWords('asio_control_panel', 'control panel'),
  lacks: 'ASIO native control panel function is unavailable. Rebuild morvane-native.',
};

/** The ASIO drivers of the machine, and the stream of the one that is open. */
export class AsioDeviceManager {
  readonly stream: AsioStreamControl;
  readonly voices: AsioVoices;
  readonly proofs: AsioProofs;
  readonly orders: VoiceOrders;
  readonly ltc: LtcOutput;
  readonly #loaded: LoadedModule<AnyAsioModule>;
  readonly #call: AsioCall;

  constructor(loaded: LoadedModule<AnyAsioModule>, leasedPcm: LeasedPcm) {
    this.#loaded = loaded;
    this.#call = createAsioCall(loaded);
    const getStatus = () => this.getStatus();
    this.stream = createAsioStream(this.#call, getStatus);
    this.voices = createAsioVoices(this.#call, leasedPcm);
    this.proofs = createAsioProofs(this.stream, getStatus);
    this.orders = createVoiceOrders(loaded);
    this.ltc = createLtcOutput('ASIO', loaded.module);
  }

  listDrivers(): AsioDriver[] {
    try {
      return this.#loaded.module?.listAsioDrivers?.() ?? [];
    } catch {
      return [];
    }
  }

  /** Starts no stream. */
  probeDriver(request: AsioDriverRequest): AsioProbe {
    return this.#call('probeAsioDriver', failureWords('probe', 'probe'), () => [request]);
  }

  /** Read for the meters many times a second, so it asks no driver. */
  getStatus(): AsioStatus {
    const { module, from, error } = this.#loaded;
    const now = this.#moduleStatus();
    return {
      backend: 'asio',
      label: 'ASIO',
      available: module !== null,
      status: module ? 'direct_actual_cue_playback_available' : 'native_module_missing',
      ...this.#abilities(),
      controlPanelAvailable: Boolean(module?.openAsioControlPanel),
      safeMode: true,
      loadedFrom: from,
      lastError: error,
      buildInfo: this.getBuildInfo(),
      outputFoundation: outputFoundationOf({ ...now }),
      ...now,
    };
  }

  getOutputFoundation(request: AsioDriverRequest): AsioOutputFoundation {
    return outputFoundationOf(request);
  }

  getBuildInfo(): AnyRecord {
    const { module, from, error } = this.#loaded;
    if (!module?.getAsioBuildInfo) {
      return {
        backend: 'asio',
        phase: PHASE,
        signature: 'tavolen-asio-wrapper',
        discoveryCompiled: false,
        playbackCompiled: false,
        driverOpenCompiled: false,
        capabilityProbeCompiled: false,
        nativeLoaded: false,
        nativeLoadError: error,
      };
    }
    try {
      return { ...module.getAsioBuildInfo(), nativeLoaded: true, loadedFrom: from };
    } catch (thrown) {
      return { backend: 'asio', nativeLoaded: false, error: errorText(thrown) };
    }
  }

  /** Stops the stream first: the driver's settings may change while its panel is open. */
  openControlPanel(request: AsioDriverRequest): AsioControlPanel {
    const supported = Boolean(this.#loaded.module?.openAsioControlPanel);
    const driver = normalizeDriverRequest(request);
    const stopResult = supported ? this.stream.stopStream() : null;
    const opened = this.#call(
      'openAsioControlPanel',
      { ...openingPanel, more: { supported } },
      () => [driver],
    );
    if (!supported) return opened;
    return {
      backend: 'asio',
      phase: PHASE,
      supported,
      controlPanelAvailable: true,
      requiresFreshReopen: true,
      stopResult,
      refreshedProbe: this.probeDriver(driver),
      ...opened,
    };
  }

  /** What a diagnostic report tells of the drivers. Only the first is asked, and none is started. */
  buildWatchdogSnapshot(reason: string): AsioSnapshot {
    const at = new Date().toISOString();
    const nativeStatus = this.getStatus();
    const drivers = this.listDrivers().map((driver, i) => ({
      index: Number(driver.driverIndex ?? i),
      name: driver.name || `ASIO Driver ${i + 1}`,
      clsid: driver.clsid,
      path: driver.path,
      status: driver.status || 'discovered_probe_available',
      opened: false,
    }));
    const [first] = drivers;
    const abilities = this.#abilities();
    const probe =
      first && abilities.capabilityProbeAvailable
        ? this.probeDriver({ driverIndex: first.index, name: first.name })
        : null;
    return {
      type: 'asio-watchdog-snapshot',
      backend: 'asio',
      phase: PHASE,
      reason: reason || 'manual',
      at,
      status: probe?.ok
        ? 'driver_open_probe_ok'
        : first
          ? 'drivers_detected_probe_available'
          : 'no_drivers_found',
      discovery: 'PASS',
      driverCount: drivers.length,
      drivers,
      probe,
      outputFoundation: outputFoundationOf({ ...probe, ...first }),
      ...abilities,
      driverOpened: Boolean(nativeStatus.streamStarted),
      callbackActive: Boolean(nativeStatus.streamStarted),
      safeMode: true,
      nativeLoaded: this.#loaded.module !== null,
      loadedFrom: this.#loaded.from,
      nativeLoadError: this.#loaded.error,
      buildInfo: this.getBuildInfo(),
      nativeStatus,
      note: first
        ? 'ASIO drivers detected. Persistent callback skeleton validation is available. Dynamic ASIO output matrix is available. Morvane can route stereo cue sources to any physical ASIO outputs reported by the driver.'
        : 'No ASIO drivers detected or ASIO driver registry is empty. Morvane remains safe.',
    };
  }

  #moduleStatus(): AsioStatus | null {
    try {
      return this.#loaded.module?.getAsioStatus?.() ?? null;
    } catch {
      return null;
    }
  }

  #abilities() {
    const { module } = this.#loaded;
    const playbackAvailable = Boolean(module?.startAsioSilentStream);
    const driverOpenAvailable = Boolean(module?.probeAsioDriver);
    return {
      playbackAvailable,
      persistentCallbackAvailable: playbackAvailable,
      driverOpenAvailable,
      capabilityProbeAvailable: driverOpenAvailable,
    };
  }
}
