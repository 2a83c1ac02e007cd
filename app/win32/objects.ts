import koffi from 'koffi';
import { insist, loadLibrary, type Pointer } from './library';

/** The objects of Windows (COM): a table of their methods for each kind, and how they come and go. */

interface Ole32 {
  CoInitializeEx(reserved: null, threading: number): number;
  CoCreateInstance(
    kind: Uint8Array,
    outer: null,
    context: number,
    by: Uint8Array,
    created: Pointer[],
  ): number;
  CoTaskMemFree(memory: Pointer): void;
}
const ole32 = loadLibrary<Ole32>('ole32.dll', {
  CoInitializeEx: 'int32_t (void *, uint32_t)',
  CoCreateInstance: 'int32_t (void *, void *, uint32_t, void *, _Out_ void **)',
  CoTaskMemFree: 'void (void *)',
});

/** Every thread that calls objects has to say so first. Those that show windows want it `alone`. */
export function joinObjects(how: 'together' | 'alone'): void {
  ole32.CoInitializeEx(null, how === 'alone' ? 2 : 0);
}

type Type = ReturnType<typeof koffi.type>;
type Out = ReturnType<typeof koffi.out>;
export const POINTER = koffi.type('void *');
export const NUMBER = koffi.type('uint32_t');
export const TEXT = koffi.type('str16');
/** Windows leaves it to whoever asked for it. In the declarations of functions it is `own_text`. */
export const OWN_TEXT = koffi.disposable('own_text', TEXT, ole32.CoTaskMemFree);

/**
 * A method of Windows' objects, once its place in their table of methods is known. It throws a
 * `Refusal`.
 */
export function order<Given extends unknown[]>(...takes: (Type | Out)[]) {
  const type = koffi.proto('__stdcall', null, 'int32_t', [POINTER, ...takes]);
  return (place: number) =>
    (object: Pointer, ...given: Given): void => {
      const table: Pointer = koffi.decode(object, POINTER);
      const method: Pointer = koffi.decode(table, place * POINTER.size, POINTER);
      insist(koffi.call(method, type, object, ...given));
    };
}

/** The same of a method that answers with something. */
export function question<Given extends unknown[], Answer>(gives: Type, ...takes: Type[]) {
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
export const notCalled = () => null;

/** With these begins the table of every object. */
const ofAllObjects = {
  QueryInterface: question<[by: Uint8Array], Pointer>(POINTER, POINTER),
  AddRef: notCalled,
  Release: order<[]>(),
};

/**
 * The methods of one kind of object, to be given in the order in which Windows lists them: an object
 * finds its methods by their places alone.
 */
export function methodsInOrder<Methods extends Record<string, (place: number) => unknown>>(
  methods: Methods,
): { [Name in keyof Methods]: ReturnType<Methods[Name]> } {
  const table = Object.entries({ ...ofAllObjects, ...methods });
  const placed = table.map(([name, at], place) => [name, at(place)]);
  return Object.fromEntries(placed);
}

/** The bytes of an id, in Windows' order. */
export function idOf(text: string): Buffer {
  const bytes = Buffer.from(text.replaceAll('-', ''), 'hex');
  bytes.subarray(0, 4).reverse();
  bytes.subarray(4, 6).reverse();
  bytes.subarray(6, 8).reverse();
  return bytes;
}

/** Windows may keep the object's code wherever it likes: in this process or in another. */
export const ANY_CONTEXT = 23;

/** A new object of a kind, to be called by the methods of an interface. */
export function createObject(kind: string, by: string): Pointer {
  const created = [0n];
  insist(ole32.CoCreateInstance(idOf(kind), null, ANY_CONTEXT, idOf(by), created));
  return created[0] as Pointer;
}

/**
 * `getInterface` answers the same object, to be called by the methods of another interface. Whoever
 * gets an object lets it go by `release`.
 */
export const { QueryInterface: getInterface, Release: release } = methodsInOrder(ofAllObjects);

/** Lets the object go when the work is done. */
export function use<Result>(object: Pointer, work: (object: Pointer) => Result): Result {
  try {
    return work(object);
  } finally {
    release(object);
  }
}
