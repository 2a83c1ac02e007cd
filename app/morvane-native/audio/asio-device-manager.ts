/*
 * Presents the engine's output endpoints as ASIO drivers and answers questions about them: the
 * list, a probe, the status and a snapshot for diagnosis. Starts and stops go through `stream`,
 * and the trial runs in `proofs` work through that same stream control. Both are given
 * `getStatus`, so a start, a trial and a page read the state in one way. The manager stores no
 * driver list or status: each answer is made anew from the engine.
 */
import type {
  AsioDriverRequest,
  AsioProbe,
  AsioReport,
  AsioStatus,
} from '../../bridge/requests/asio';
import type { AsioDriver } from '../../bridge/requests/audio-devices';
import { refused } from '../../bridge/requests/sound-stream';
import { driversOf, findDriverOf, probeOf } from './asio-drivers';
import { type AsioProofs, createAsioProofs } from './asio-proofs';
import { type AsioStreamControl, createAsioStream } from './asio-stream';
import type { AudioEngine } from './native/engine/audio-engine';
import { inNumbers } from './native/worker/stream-state';
import { outputFoundationOf } from './output-foundation';

/** True of every driver, for the log and for support. */
const ABOUT = {
  backend: 'asio',
  label: 'ASIO',
  available: true,
  playbackAvailable: true,
  persistentCallbackAvailable: true,
  driverOpenAvailable: true,
  capabilityProbeAvailable: true,
  controlPanelAvailable: false,
  safeMode: true,
  inputCount: 0,
};

/** The machine's outputs once more, as drivers under their names. They play on the one stream. */
export class AsioDeviceManager {
  readonly stream: AsioStreamControl;
  readonly proofs: AsioProofs;
  readonly #engine: AudioEngine;

  constructor(engine: AudioEngine) {
    this.#engine = engine;
    // The arrow function keeps `this`, which a bare `this.getStatus` would lose when called from
    // elsewhere.
    const getStatus = () => this.getStatus();
    this.stream = createAsioStream(engine, getStatus);
    // Takes the stream control made just above, so the order of these two lines matters.
    this.proofs = createAsioProofs(this.stream, getStatus);
  }

  listDrivers(): AsioDriver[] {
    // The endpoint is for use in here; callers get the other fields.
    return driversOf(this.#engine.endpoints()).map(({ endpoint: _, ...driver }) => driver);
  }

  /** Starts no stream. */
  probeDriver(request: AsioDriverRequest): AsioProbe {
    // A string is the reason why no driver was found.
    const driver = findDriverOf(this.#engine, request);
    return typeof driver === 'string' ? refused(driver) : probeOf(driver);
  }

  getStatus(): AsioStatus {
    const { view } = this.#engine.stream;
    const drivers = 'endpoint' in view ? driversOf(this.#engine.endpoints()) : [];
    // Compared by id, since names can repeat: the second of two endpoints called Desk is reported
    // as "Desk (2)".
    const driver = drivers.find(
      ({ endpoint }) => 'endpoint' in view && endpoint.id === view.endpoint.id,
    );
    const numbers = this.#engine.meters()?.numbers;
    // Later entries win: the engine's status replaces constants of the same name, and the fields
    // after it replace both. Driver name and output count are added only while the stream's
    // endpoint is among those listed.
    return {
      ...ABOUT,
      ...this.#engine.status(),
      streamStarted: view.state === 'running',
      buffersCreated: 'endpoint' in view,
      callbackCount: numbers?.[inNumbers.blocks] ?? 0,
      nonZeroWriteCount: numbers?.[inNumbers.blocksWithSound] ?? 0,
      ...(driver && { driverName: driver.name, outputCount: driver.endpoint.channels }),
    };
  }

  /**
   * Looks at the request alone, not at the engine.
   */
  getOutputFoundation(request: AsioDriverRequest) {
    return outputFoundationOf(request);
  }

  openControlPanel(): AsioReport {
    return {
      ...refused('The drivers have no panel of their own.'),
      backend: 'asio',
      status: 'asio_control_panel_unavailable',
      supported: false,
    };
  }

  /** What a diagnostic report tells of the drivers. None is started. */
  buildWatchdogSnapshot(reason: string): AsioReport {
    // Read once, so that `driverOpened`, `callbackActive` and `nativeStatus` agree. The probe is
    // of the first driver listed, which needn't be the default one; without drivers it is null.
    const nativeStatus = this.getStatus();
    const drivers = this.listDrivers();
    const [first] = drivers;
    const probe = first ? this.probeDriver({ ...first }) : null;
    return {
      ...ABOUT,
      type: 'asio-watchdog-snapshot',
      reason: reason || 'manual',
      at: new Date().toISOString(),
      status: probe ? 'driver_open_probe_ok' : 'no_drivers_found',
      discovery: 'PASS',
      driverCount: drivers.length,
      drivers,
      probe,
      outputFoundation: outputFoundationOf({ ...probe, ...first }),
      driverOpened: nativeStatus.streamStarted,
      callbackActive: nativeStatus.streamStarted,
      nativeStatus,
      note: first
        ? 'ASIO drivers detected. Persistent callback skeleton validation is available. Dynamic ASIO output matrix is available. Morvane can route stereo cue sources to any physical ASIO outputs reported by the driver.'
        : 'No ASIO drivers detected or ASIO driver registry is empty. Morvane remains safe.',
    };
  }
}
