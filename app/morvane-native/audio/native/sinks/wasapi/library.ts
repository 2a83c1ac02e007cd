import { loadLibrary, type Pointer } from '../../../../../win32/library';

/** The functions of Windows that we call to play sound (WASAPI). */

export const refusals = {
  notFound: 0x8007_0490,
  deviceInvalidated: 0x8889_0004,
  deviceInUse: 0x8889_000a,
  endpointCreateFailed: 0x8889_000f,
};

interface Ole32 {
  PropVariantClear(property: Uint8Array): number;
}

interface Kernel32 {
  CreateEventW(security: null, manualReset: number, isSet: number, name: null): Pointer;
  WaitForSingleObject(event: Pointer, longestMs: number): number;
  CloseHandle(handle: Pointer): number;
  RtlMoveMemory(to: Pointer, from: Float32Array, bytes: number): void;
}

interface Winmm {
  /** Until `timeEndPeriod` no wait takes longer by more than this. Otherwise that may be 16 ms. */
  timeBeginPeriod(ms: number): number;
  timeEndPeriod(ms: number): number;
}

interface Avrt {
  /** Answers 0n when the thread doesn't get the class. */
  AvSetMmThreadCharacteristicsW(taskClass: string, index: number[]): Pointer;
}

export const windows = {
  ...loadLibrary<Ole32>('ole32.dll', { PropVariantClear: 'int32_t (void *)' }),
  ...loadLibrary<Kernel32>('kernel32.dll', {
    CreateEventW: 'void *(void *, int, int, void *)',
    WaitForSingleObject: 'uint32_t (void *, uint32_t)',
    CloseHandle: 'int (void *)',
    RtlMoveMemory: 'void (void *, const void *, size_t)',
  }),
  ...loadLibrary<Winmm>('winmm.dll', {
    timeBeginPeriod: 'uint32_t (uint32_t)',
    timeEndPeriod: 'uint32_t (uint32_t)',
  }),
  ...loadLibrary<Avrt>('avrt.dll', {
    AvSetMmThreadCharacteristicsW: 'void *(const char16_t *, _Inout_ uint32_t *)',
  }),
};
