import koffi from 'koffi';

/**
 * What Windows has for playing sound (WASAPI): all that we call of it, under its own names. Its objects
 * know their methods by a number alone.
 */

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

/** Every thread that calls these objects has to say so first. */
windows.CoInitializeEx(null, 0);
export const ANY_CONTEXT = 23;

type Type = ReturnType<typeof koffi.type>;
type Out = ReturnType<typeof koffi.out>;
const POINTER = koffi.type('void *');
const NUMBER = koffi.type('uint32_t');
const TIME = koffi.type('int64_t');
const TEXT = koffi.type('str16');
/** Windows leaves it to whoever asked for it. */
const OWN_TEXT = koffi.disposable(TEXT, windows.CoTaskMemFree);

/** The method of that number. It throws a `Refusal`. */
function order<Given extends unknown[]>(number: number, ...takes: (Type | Out)[]) {
  const type = koffi.proto('__stdcall', null, 'int32_t', [POINTER, ...takes]);
  return (object: Pointer, ...given: Given): void => {
    const methods: Pointer = koffi.decode(object, POINTER);
    const method: Pointer = koffi.decode(methods, number * POINTER.size, POINTER);
    const code: number = koffi.call(method, type, object, ...given);
    if (code < 0) throw new Refusal(code >>> 0);
  };
}

/** The same of a method that answers with something. */
function question<Given extends unknown[], Answer>(number: number, gives: Type, ...takes: Type[]) {
  const ask = order(number, ...takes, koffi.out(koffi.pointer(gives)));
  return (object: Pointer, ...given: Given): Answer => {
    const answers = [null as Answer];
    ask(object, ...given, answers);
    return answers[0] as Answer;
  };
}

/** The bytes of an id, in Windows' order. */
function idOf(text: string): Buffer {
  const bytes = Buffer.from(text.replaceAll('-', ''), 'hex');
  bytes.subarray(0, 4).reverse();
  bytes.subarray(4, 6).reverse();
  bytes.subarray(6, 8).reverse();
  return bytes;
}
const propertyKey = (id: string, number: number) => Buffer.from([...idOf(id), number, 0, 0, 0]);

/** Whoever gets one of the objects below lets it go like this. */
export const release = order<[]>(2);

/** Lets the object go when the work is done. */
export function use<Result>(object: Pointer, work: (object: Pointer) => Result): Result {
  try {
    return work(object);
  } finally {
    release(object);
  }
}

export const deviceEnumerator = {
  create(): Pointer {
    const created = [0n];
    const code = windows.CoCreateInstance(
      idOf('BCDE0395-E52F-467C-8E3D-C4579291692E'),
      null,
      ANY_CONTEXT,
      idOf('A95664D2-9614-4F35-A746-DE8DB63617E6'),
      created,
    );
    if (code < 0) throw new Refusal(code >>> 0);
    return created[0] as Pointer;
  },
  EnumAudioEndpoints: question<[flow: number, states: number], Pointer>(3, POINTER, NUMBER, NUMBER),
  GetDefaultAudioEndpoint: question<[flow: number, role: number], Pointer>(
    4,
    POINTER,
    NUMBER,
    NUMBER,
  ),
  GetDevice: question<[id: string], Pointer>(5, POINTER, TEXT),
};

export const deviceCollection = {
  GetCount: question<[], number>(3, NUMBER),
  Item: question<[index: number], Pointer>(4, POINTER, NUMBER),
};

export const device = {
  Activate: question<[service: Uint8Array, context: number, options: null], Pointer>(
    3,
    POINTER,
    POINTER,
    NUMBER,
    POINTER,
  ),
  OpenPropertyStore: question<[access: number], Pointer>(4, POINTER, NUMBER),
  GetId: question<[], string>(5, OWN_TEXT),
};

export const properties = {
  friendlyName: propertyKey('A45C254E-DF1C-4EFD-8020-67D146A850E0', 14),
  deviceFormat: propertyKey('F19F064D-082C-4E27-BC73-6882A1BB8E4C', 0),
};

const propertyStore = {
  GetValue: order<[key: Uint8Array, value: Uint8Array]>(5, POINTER, POINTER),
};

/** In memory: its kind, and either where a text is, or how many bytes there are and where. */
const propertyValue = koffi.struct({
  kind: 'uint16_t',
  reserved: koffi.array('uint16_t', 3),
  first: POINTER,
  second: POINTER,
});
const propertyKinds = { text: 31, bytes: 65 };

export function readProperty(store: Pointer, key: Uint8Array): string | Uint8Array | null {
  const value = Buffer.alloc(propertyValue.size);
  propertyStore.GetValue(store, key, value);
  try {
    const { kind, first, second } = koffi.decode(value, propertyValue);
    if (kind === propertyKinds.text) return koffi.decode(first, 'char16_t', -1);
    if (kind !== propertyKinds.bytes) return null;
    return Uint8Array.from(koffi.decode(second, 'uint8_t', Number(BigInt.asUintN(32, first))));
  } finally {
    windows.PropVariantClear(value);
  }
}

export const services = {
  audioClient: idOf('1CB9AD4C-DBFA-4C32-B178-C2F568A703B2'),
  audioRenderClient: idOf('F294ACFC-3146-4483-A7BF-ADDCA7C260E2'),
};

export const audioClient = {
  /** The length of the buffer and its period are in units of 100 ns. */
  Initialize: order<
    [mode: number, flags: number, length: number, period: number, format: Uint8Array, session: null]
  >(3, NUMBER, NUMBER, TIME, TIME, POINTER, POINTER),
  GetBufferSize: question<[], number>(4, NUMBER),
  GetCurrentPadding: question<[], number>(6, NUMBER),
  Start: order<[]>(10),
  Stop: order<[]>(11),
  Reset: order<[]>(12),
  SetEventHandle: order<[event: Pointer]>(13, POINTER),
  GetService: question<[service: Uint8Array], Pointer>(14, POINTER, POINTER),
};

export const audioRenderClient = {
  GetBuffer: question<[frames: number], Pointer>(3, POINTER, NUMBER),
  ReleaseBuffer: order<[frames: number, flags: number]>(4, NUMBER, NUMBER),
};
