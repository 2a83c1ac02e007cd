/*
 * Describes the COM interfaces for finding and playing devices, so that other code can call them
 * like plain functions with the object as first argument. A call starts at the enumerator, whose
 * devices give a property store or, by Activate, an audio client; that client's GetService gives
 * the rest. COM finds a method by its place in a table and not by its name, so the order of the
 * entries matters. Importing this calls joinObjects before any object can be created from here.
 */
import koffi from 'koffi';
import type { Pointer } from '../../../../../win32/library';
import {
  createObject,
  idOf,
  joinObjects,
  methodsInOrder,
  NUMBER,
  notCalled,
  OWN_TEXT,
  order,
  POINTER,
  question,
  TEXT,
} from '../../../../../win32/objects';
import { windows } from './library';

/** The objects of Windows that play sound, with their methods under its own names. */

joinObjects('together');

/**
 * Windows takes the durations of Initialize as signed 64-bit integers.
 */
const TIME = koffi.type('int64_t');
/**
 * A key is a 16-byte id and a 32-bit little-endian number. Just the lowest byte is filled, so the
 * number must stay below 256: 14 becomes 14, 0, 0, 0.
 */
const propertyKey = (id: string, number: number) => Buffer.from([...idOf(id), number, 0, 0, 0]);

export const deviceEnumerator = {
  create: () =>
    createObject('BCDE0395-E52F-467C-8E3D-C4579291692E', 'A95664D2-9614-4F35-A746-DE8DB63617E6'),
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

/**
 * Methods behind the last one needed may be missing from such a list, but none before it.
 */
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

/**
 * The entries that aren't called hold the places before GetValue. Without them, its call would
 * land in GetCount.
 */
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

/**
 * Gives a text, a copy of the bytes, or null for a value of another kind.
 */
export function readProperty(store: Pointer, key: Uint8Array): string | Uint8Array | null {
  const value = Buffer.alloc(propertyValue.size);
  propertyStore.GetValue(store, key, value);
  try {
    const { kind, first, second } = koffi.decode(value, propertyValue);
    if (kind === propertyKinds.text) return koffi.decode(first, 'char16_t', -1);
    if (kind !== propertyKinds.bytes) return null;
    // The count fills just the lower half of `first`, and the upper half is padding that may hold
    // anything. From 0x1_0000_0028, asUintN keeps 0x28, so 40 bytes are read.
    return Uint8Array.from(koffi.decode(second, 'uint8_t', Number(BigInt.asUintN(32, first))));
  } finally {
    // Frees the memory that the value points to, after each of the returns above. So the text and
    // the bytes must be copied before, as they are.
    windows.PropVariantClear(value);
  }
}

export const services = {
  audioClient: idOf('1CB9AD4C-DBFA-4C32-B178-C2F568A703B2'),
  audioRenderClient: idOf('F294ACFC-3146-4483-A7BF-ADDCA7C260E2'),
  audioSessionControl: idOf('F4B1A599-7266-4319-A8CA-E70ACB11E8CD'),
};

/**
 * Windows answers GetBufferSize, GetService and SetEventHandle only once Initialize has succeeded,
 * and refuses Reset while the stream runs, so Stop comes first.
 */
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

/**
 * The place from GetBuffer may be written until ReleaseBuffer, which must follow with no more
 * frames than were asked for.
 */
export const audioRenderClient = methodsInOrder({
  GetBuffer: question<[frames: number], Pointer>(POINTER, NUMBER),
  ReleaseBuffer: order<[frames: number, flags: number]>(NUMBER, NUMBER),
});

/** What Windows does with all streams that a program has on a device. */
export const audioSessionControl = {
  /** By a service of the same name without these methods. */
  id: idOf('BFB7FF88-7239-4FC9-8FA2-07C950BE9C6D'),
  ...methodsInOrder({
    GetState: notCalled,
    GetDisplayName: notCalled,
    SetDisplayName: notCalled,
    GetIconPath: notCalled,
    SetIconPath: notCalled,
    GetGroupingParam: notCalled,
    SetGroupingParam: notCalled,
    RegisterAudioSessionNotification: notCalled,
    UnregisterAudioSessionNotification: notCalled,
    GetSessionIdentifier: notCalled,
    GetSessionInstanceIdentifier: notCalled,
    GetProcessId: notCalled,
    IsSystemSoundsSession: notCalled,
    SetDuckingPreference: order<[staysAsLoud: number]>(NUMBER),
  }),
};
