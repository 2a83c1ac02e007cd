import koffi from 'koffi';

/** The functions of Windows that we call to play sound (WASAPI), under its own names. */

/** Something that Windows keeps; 0n is nothing. */
export type Pointer = bigint;

/** Windows has refused a call, for the reason that `code` stands for. */
export class Refusal extends Error {
  constructor(readonly code: number) {
    super(`Windows answers 0x${code.toString(16)}.`);
  }
}

export const refusals = {
  notFound: 0x8007_0490,
  deviceInvalidated: 0x8889_0004,
  deviceInUse: 0x8889_000a,
  endpointCreateFailed: 0x8889_000f,
};

const ole32 = koffi.load('ole32.dll');
const kernel32 = koffi.load('kernel32.dll');
const winmm = koffi.load('winmm.dll');
const avrt = koffi.load('avrt.dll');

interface Calls {
  CoInitializeEx(reserved: null, threading: number): number;
  CoCreateInstance(
    kind: Uint8Array,
    outer: null,
    context: number,
    by: Uint8Array,
    created: Pointer[],
  ): number;
  CoTaskMemFree(memory: Pointer): void;
  PropVariantClear(property: Uint8Array): number;

  CreateEventW(security: null, manualReset: number, isSet: number, name: null): Pointer;
  WaitForSingleObject(event: Pointer, longestMs: number): number;
  CloseHandle(handle: Pointer): number;
  RtlMoveMemory(to: Pointer, from: Float32Array, bytes: number): void;

  /** Until `timeEndPeriod` no wait takes longer by more than this. Otherwise that may be 16 ms. */
  timeBeginPeriod(ms: number): number;
  timeEndPeriod(ms: number): number;
  /** Answers 0n when the thread doesn't get the class. */
  AvSetMmThreadCharacteristicsW(taskClass: string, index: number[]): Pointer;
}

export const windows: Calls = {
  CoInitializeEx: ole32.func('int32_t __stdcall CoInitializeEx(void *, uint32_t)'),
  CoCreateInstance: ole32.func(
    'int32_t __stdcall CoCreateInstance(void *, void *, uint32_t, void *, _Out_ void **)',
  ),
  CoTaskMemFree: ole32.func('void __stdcall CoTaskMemFree(void *)'),
  PropVariantClear: ole32.func('int32_t __stdcall PropVariantClear(void *)'),

  CreateEventW: kernel32.func('void *__stdcall CreateEventW(void *, int, int, void *)'),
  WaitForSingleObject: kernel32.func('uint32_t __stdcall WaitForSingleObject(void *, uint32_t)'),
  CloseHandle: kernel32.func('int __stdcall CloseHandle(void *)'),
  RtlMoveMemory: kernel32.func('void __stdcall RtlMoveMemory(void *, const void *, size_t)'),

  timeBeginPeriod: winmm.func('uint32_t __stdcall timeBeginPeriod(uint32_t)'),
  timeEndPeriod: winmm.func('uint32_t __stdcall timeEndPeriod(uint32_t)'),
  AvSetMmThreadCharacteristicsW: avrt.func(
    'void *__stdcall AvSetMmThreadCharacteristicsW(const char16_t *, _Inout_ uint32_t *)',
  ),
};
