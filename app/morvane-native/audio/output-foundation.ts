import { number } from '../../bridge/arguments';
import type { AsioDriverRequest, AsioProbe } from '../../bridge/requests/asio';

/** What may be known of a driver's outputs: a request, a probe, or a status. */
type DriverFacts = Omit<AsioDriverRequest, 'clsid' | 'driverIndex'> & {
  driverIndex?: unknown;
  clsid?: unknown;
};

/** A copy with the driver's name in `name`, wherever the caller put it. */
export function normalizeDriverRequest(request: DriverFacts): AsioDriverRequest {
  const { driverIndex, clsid, ...rest } = request;
  const name = [request.name, request.driverName, request.asioDriverName]
    .map((one) => String(one ?? '').trim())
    .find(Boolean);
  const index = driverIndex == null || driverIndex === '' ? Number.NaN : Number(driverIndex);
  return {
    ...rest,
    ...(name && { name }),
    ...(Number.isFinite(index) && { driverIndex: index }),
    ...('clsid' in request && { clsid: String(clsid ?? '') }),
  };
}

/** The outputs as far as they are known already: no driver is asked. */
export function outputFoundationOf(facts: DriverFacts) {
  const request = normalizeDriverRequest(facts);
  const probe = (request.asioProbe ?? {}) as Partial<AsioProbe>;
  const outputCount = firstNumber(probe.outputCount, request.outputCount, request.outputChannels);
  return {
    backend: 'asio',
    phase: 'ASIO output foundation',
    ok: outputCount >= 2,
    status:
      outputCount >= 2
        ? 'asio_output_path_ready'
        : outputCount === 1
          ? 'asio_output_path_mono_or_partial'
          : 'asio_output_path_unverified',
    driverName: String(request.name || probe.driverName || probe.reportedName || '').trim(),
    ...(request.driverIndex !== undefined && { driverIndex: request.driverIndex }),
    clsid: request.clsid || probe.clsid || '',
    inputCount: firstNumber(probe.inputCount, request.inputCount, request.inputChannels),
    outputCount,
    sampleRate: firstNumber(probe.sampleRate, request.sampleRate),
    bufferSize: firstNumber(probe.bufferPreferred, probe.bufferSize, request.bufferSize),
    stereoOutputMap: buildStereoOutputMap({ ...probe, outputCount }),
    persistentDriverLifecycle: true,
    opensOnSilentStreamStart: false,
    opensOnPersistentCallbackStart: true,
    cueAudioEnabled: true,
    safeMode: true,
    note: 'Cues play on these outputs directly.',
  };
}

/** The outputs in pairs; an odd last one gets none. */
function buildStereoOutputMap(probe: Pick<AsioProbe, 'outputCount' | 'outputs'>) {
  const outputCount = probe.outputCount || probe.outputs?.length || 0;
  const outputPairs = Array.from({ length: Math.floor(outputCount / 2) }, (_, pair) =>
    pairFrom(2 * pair + 1),
  );
  const [first] = outputPairs;
  const { label, ...outputs } = first ?? {
    ...pairFrom(0),
    rightOutputIndex: -1,
    rightOutputNumber: 0,
  };
  return {
    backend: 'asio',
    mode: 'multichannel-foundation',
    requestedBus: 'dynamic-stereo-source-to-asio-outputs',
    outputCount,
    stereoReady: first !== undefined,
    pairCount: outputPairs.length,
    outputPairs,
    ...outputs,
    physicalPair: first ? label : '',
    routingActive: true,
    cueAudioEnabled: true,
    note: first
      ? `ASIO driver reports ${outputCount} outputs. Morvane can route stereo cue source into any assigned physical output pair.`
      : 'ASIO driver does not report at least two output channels for stereo pair mapping.',
  };
}

/** Outputs are counted from 1. */
function pairFrom(left: number) {
  return {
    label: `${left}-${left + 1}`,
    leftOutputIndex: left - 1,
    rightOutputIndex: left,
    leftOutputNumber: left,
    rightOutputNumber: left + 1,
  };
}

const firstNumber = (...candidates: unknown[]) =>
  candidates.reduce<number>((found, candidate) => found || number(candidate, 0), 0);
