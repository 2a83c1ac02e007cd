/*
 * Puts a driver through a start, a reading of the status and a stop, and reports whether it came
 * through. Three `Run` records say which start is used and what the steps are called, and `prove`
 * takes each of them through the same order. A run with `reuse` starts a second time before the
 * stop. Each finished step goes into a list in the report, so a run that fails shows how far it
 * got.
 */
import type { AsioDriverRequest, AsioReport, AsioStatus } from '../../bridge/requests/asio';
import type { MixerReply } from '../../bridge/requests/sound-stream';
import { errorText } from '../../morvane-core/error-text';
import type { AsioStreamControl } from './asio-stream';
import { normalizeDriverRequest } from './output-foundation';

/**
 * Trial runs of a driver. No page starts them: they are for whoever looks into a running application,
 * from the console of a page. Each ends by stopping the stream, whatever played on it.
 */
export interface AsioProofs {
  validateSilentStream(request: AsioDriverRequest): AsioReport;
  validatePersistentCallbackSkeleton(request: AsioDriverRequest): AsioReport;
  validateAudibleTestToneFeed(request: AsioDriverRequest): AsioReport;
}

interface Run {
  /** Also the name of its outcome. */
  type: string;
  /**
   * The method of the stream control that `prove` looks up and calls.
   */
  starts: 'startSilentStream' | 'startPersistentCallbackSkeleton' | 'startAudibleTestToneFeed';
  steps: { before: string; start: string; during: string; stop: string; after: string };
  /** A second start, which has to find the stream of the first. */
  reuse?: { start: string; status: string };
  /**
   * Laid over the common fields of the report, before `steps`.
   */
  describe: object;
}

const silent: Run = {
  type: 'asio-silent-stream-validation',
  starts: 'startSilentStream',
  steps: {
    before: 'status_before_start',
    start: 'start_silent_stream',
    during: 'status_during_stream',
    stop: 'stop_silent_stream',
    after: 'status_after_stop',
  },
  describe: {},
};

const persistent: Run = {
  type: 'asio-persistent-callback-validation',
  starts: 'startPersistentCallbackSkeleton',
  steps: {
    before: 'status_before_persistent_start',
    start: 'start_persistent_callback_skeleton',
    during: 'status_during_persistent_callback',
    stop: 'stop_persistent_callback_skeleton',
    after: 'status_after_stop',
  },
  reuse: { start: 'reuse_persistent_callback_skeleton', status: 'status_after_reuse_check' },
  describe: { persistentDriverLifecycle: true },
};

/**
 * `prove` compares the run with this very object to decide whether the report gets the block
 * counts.
 */
const audible: Run = {
  type: 'asio-audible-test-tone-validation',
  starts: 'startAudibleTestToneFeed',
  steps: {
    before: 'status_before_audible_test_tone',
    start: 'start_audible_test_tone_feed',
    during: 'status_during_audible_test_tone',
    stop: 'stop_audible_test_tone_feed',
    after: 'status_after_audible_test_tone_stop',
  },
  describe: { realCueAudio: true, testToneEnabled: false },
};

export function createAsioProofs(
  stream: AsioStreamControl,
  getStatus: () => AsioStatus,
): AsioProofs {
  function prove(run: Run, request: AsioDriverRequest): AsioReport {
    const driver = normalizeDriverRequest(request);
    const steps: object[] = [];
    // `asio-silent-stream-validation` becomes `asio_silent_stream_validation`, and the status adds
    // `_pass`, `_incomplete` or `_exception` to it.
    const outcome = run.type.replaceAll('-', '_');
    // Holds the `steps` array itself, not a copy, so steps taken later are in the report too, also
    // after an exception.
    const proof = {
      type: run.type,
      backend: 'asio',
      phase: 'ASIO validation',
      at: now(),
      driverName: driver.name ?? '',
      driverIndex: driver.driverIndex,
      safeMode: true,
      cueAudioEnabled: true,
      routingActive: true,
      ...run.describe,
      steps,
    } as const;
    // The time is from before the step. A step that throws leaves no entry, since it is noted only
    // once `take` has returned.
    function step<Result extends MixerReply>(name: string, take: () => Result): Result {
      const at = now();
      const result = take();
      steps.push({ name, at, ...result });
      return result;
    }

    try {
      const start = () => stream[run.starts](driver);
      step(run.steps.before, getStatus);
      const started = step(run.steps.start, start);
      const during = step(run.steps.during, getStatus);
      // Both stay undefined for a run without `reuse`, and no step is noted.
      const reused = run.reuse && step(run.reuse.start, start);
      const afterReuse = run.reuse && step(run.reuse.status, getStatus);
      // The method is handed over without its object, which works as long as `stopStream` doesn't
      // use `this`.
      const stopped = step(run.steps.stop, stream.stopStream);
      const after = step(run.steps.after, getStatus);

      // A number that is missing or 0 in the answer to the start is taken from the status during
      // the run.
      const outputCount = started.outputCount || during.outputCount || 0;
      const bufferSize = started.bufferSize || during.bufferSize || 0;
      // With `reuse` the status after the first start decides, otherwise the answer to the start
      // itself.
      const callbackStarted = run.reuse
        ? Boolean(during.streamStarted && during.buffersCreated)
        : Boolean(started.ok && started.playbackStarted && started.callbackActive);
      // `stopStream` answers ok whenever it returns, so the status afterwards has to confirm it.
      const callbackStopped = Boolean(stopped.ok && !after.streamStarted);
      // A second start that didn't report a running stream still counts if the status shows one
      // afterwards.
      const callbackReused = Boolean(
        reused?.ok &&
          (reused.status === 'persistent_callback_already_running' || afterReuse?.streamStarted),
      );
      // A driver with a single output ends as incomplete, even if it started and stopped as it
      // should.
      const ok =
        callbackStarted &&
        callbackStopped &&
        (callbackReused || !run.reuse) &&
        outputCount >= 2 &&
        bufferSize > 0;
      return {
        ...proof,
        ok,
        status: `${outcome}_${ok ? 'pass' : 'incomplete'}`,
        note: ok ? 'The validation passed.' : 'The validation did not pass.',
        outputCount,
        bufferSize,
        sampleRate: started.sampleRate || during.sampleRate || 0,
        stereoReady: outputCount >= 2,
        callbackStarted,
        callbackStopped,
        ...(run.reuse && { callbackReused }),
        ...(run === audible && countsOf(during)),
      };
    } catch (error) {
      // The error may come from a step between start and stop, which would otherwise leave the
      // stream running.
      step('cleanup_stop_after_exception', stream.stopStream);
      return { ...proof, ok: false, status: `${outcome}_exception`, error: errorText(error) };
    }
  }

  return {
    validateSilentStream: (request) => prove(silent, request),
    validatePersistentCallbackSkeleton: (request) => prove(persistent, request),
    validateAudibleTestToneFeed: (request) => prove(audible, request),
  };
}

const now = () => new Date().toISOString();

/**
 * One block with sound is enough: 50 callbacks with 0 such blocks give `nonSilentProof` false,
 * with 1 they give true.
 */
function countsOf({ callbackCount = 0, nonZeroWriteCount = 0 }: AsioStatus) {
  return { callbackCount, nonZeroWriteCount, nonSilentProof: nonZeroWriteCount > 0 };
}
