import koffi from 'koffi';
import { type Pointer, Refusal, windows } from './library';

/** The objects of Windows that play sound, with their methods under its own names. */

/** Every thread that calls them has to say so first. */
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

/**
 * A method of Windows' objects, once its place in their table of methods is known. It throws a
 * `Refusal`.
 */
function order<Given extends unknown[]>(...takes: (Type | Out)[]) {
  const type = koffi.proto('__stdcall', null, 'int32_t', [POINTER, ...takes]);
  return (place: number) =>
    (object: Pointer, ...given: Given): void => {
      const table: Pointer = koffi.decode(object, POINTER);
      const method: Pointer = koffi.decode(table, place * POINTER.size, POINTER);
      const code: number = koffi.call(method, type, object, ...given);
      if (code < 0) throw new Refusal(code >>> 0);
    };
}

/** The same of a method that answers with something. */
function question<Given extends unknown[], Answer>(gives: Type, ...takes: Type[]) {
  const orderAt = order(...takes, koffi.out(koffi.pointer(gives)));
  return (place: number) => {
    const ask = orderAt(place);
    return (object: Pointer, ...given: Given): Answer => {
      const answers = [null as Answer];
      ask(object, ...given, answers);
      return answers[0] as Answer;
    };
  };
}

/** Keeps the place of a method that we don't call. */
const notCalled = () => null;

/** With these begins the table of every object. */
const ofAllObjects = { QueryInterface: notCalled, AddRef: notCalled, Release: order<[]>() };

/**
 * The methods of one kind of object, to be given in the order in which Windows lists them: an object
 * finds its methods by their places alone.
 */
function methodsInOrder<Methods extends Record<string, (place: number) => unknown>>(
  methods: Methods,
): { [Name in keyof Methods]: ReturnType<Methods[Name]> } {
  const table = Object.entries({ ...ofAllObjects, ...methods });
  const placed = table.map(([name, at], place) => [name, at(place)]);
  return Object.fromEntries(placed);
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
export const { Release: release } = methodsInOrder(ofAllObjects);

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
  ...methodsInOrder({
    EnumAudioEndpoints: question<[flow: number, states: number], Pointer>(POINTER, NUMBER, NUMBER),
    GetDefaultAudioEndpoint: question<[flow: number, role: number], Pointer>(
      POINTER,
      NUMBER,
      NUMBER,
    ),
    GetDevice: question<[id: string], Pointer>(POINTER, TEXT),
  }),
};

export const deviceCollection = methodsInOrder({
  GetCount: question<[], number>(NUMBER),
  Item: question<[index: number], Pointer>(POINTER, NUMBER),
});

export const device = methodsInOrder({
  Activate: question<[service: Uint8Array, context: number, options: null], Pointer>(
    POINTER,
    POINTER,
    NUMBER,
    POINTER,
  ),
  OpenPropertyStore: question<[access: number], Pointer>(POINTER, NUMBER),
  GetId: question<[], string>(OWN_TEXT),
});

export const properties = {
  friendlyName: propertyKey('A45C254E-DF1C-4EFD-8020-67D146A850E0', 14),
  deviceFormat: propertyKey('F19F064D-082C-4E27-BC73-6882A1BB8E4C', 0),
};

const propertyStore = methodsInOrder({
  GetCount: notCalled,
  GetAt: notCalled,
  GetValue: order<[key: Uint8Array, value: Uint8Array]>(POINTER, POINTER),
});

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

export const audioClient = methodsInOrder({
  /** The length of the buffer and its period are in units of 100 ns. */
  Initialize: order<
    [mode: number, flags: number, length: number, period: number, format: Uint8Array, session: null]
  >(NUMBER, NUMBER, TIME, TIME, POINTER, POINTER),
  GetBufferSize: question<[], number>(NUMBER),
  GetStreamLatency: notCalled,
  GetCurrentPadding: question<[], number>(NUMBER),
  IsFormatSupported: notCalled,
  GetMixFormat: notCalled,
  GetDevicePeriod: notCalled,
  Start: order<[]>(),
  Stop: order<[]>(),
  Reset: order<[]>(),
  SetEventHandle: order<[event: Pointer]>(POINTER),
  GetService: question<[service: Uint8Array], Pointer>(POINTER, POINTER),
});

export const audioRenderClient = methodsInOrder({
  GetBuffer: question<[frames: number], Pointer>(POINTER, NUMBER),
  ReleaseBuffer: order<[frames: number, flags: number]>(NUMBER, NUMBER),
});
