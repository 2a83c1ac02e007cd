import type { NativeStreamStatus } from '../../../bridge/requests/audio-devices';

/** Whether the native module is missing or not the one that belongs to this program. */
function isNativeRuntimeInvalidStatus(status: NativeStreamStatus): boolean {
  const text = [status.status, status.phase, status.message, status.lastError].find(Boolean) ?? '';
  return (
    status.nativeBinaryOutdated === true ||
    /native_binary_outdated|binary rebuild required|bridge_missing|native_module_missing|outdated/i.test(
      text,
    )
  );
}

/** Why a native engine can't play, for the operator. */
function getNativeRuntimeGuardMessage(status: NativeStreamStatus): string {
  if (status.nativeBinaryOutdated || status.status.includes('native_binary_outdated')) {
    return 'Native WASAPI binary is outdated. Build the application again before you use it.';
  }
  if (/bridge_missing|native_module_missing/.test(status.status)) {
    return 'Native WASAPI bridge is missing. Rebuild the native module before testing Native WASAPI.';
  }
  return status.lastError || status.message || status.status || 'Native runtime guard failed';
}

/** Throws what is wrong when the engine has refused. */
export function assertNativeStatus(status: NativeStreamStatus): void {
  if (status.ok && !status.lastError && !isNativeRuntimeInvalidStatus(status)) return;
  throw new Error(getNativeRuntimeGuardMessage(status));
}
