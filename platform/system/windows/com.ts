// Calls on Windows' objects: a table of functions behind a pointer, called by their place in it.
import koffi from 'koffi';
import { ole32, WindowsError } from './native.ts';

const initialise = ole32.func('int32 __stdcall CoInitializeEx(void *reserved, uint32 how)');
const create = ole32.func(
  'int32 __stdcall CoCreateInstance(void *classId, void *outer, uint32 context, void *interfaceId, _Out_ uintptr *object)',
);
const SINGLE_THREAD = 2;
const IN_PROCESS = 1;

export function guid(text: string): Buffer {
  const bytes = Buffer.from(text.replaceAll('-', ''), 'hex');
  bytes.subarray(0, 4).reverse();
  bytes.subarray(4, 6).reverse();
  bytes.subarray(6, 8).reverse();
  return bytes;
}

const types = new Map<string, ReturnType<typeof koffi.proto>>();

/** Calls the method at that place in the object's table. Fails when its result is below 0. */
export function callMethod(object: number | bigint, place: number, args: string, ...values: unknown[]): void {
  let type = types.get(args);
  if (!type) {
    type = koffi.proto(`int32 __stdcall ComMethod${types.size}(uintptr self${args && ', '}${args})`);
    types.set(args, type);
  }
  const table = koffi.decode(BigInt(object), 'uintptr');
  const result = koffi.call(koffi.decode(BigInt(table), place * 8, 'void *'), type, object, ...values) as number;
  if (result < 0) throw new WindowsError(`COM method ${place}`, result >>> 0);
}

/** Windows wants this call once in each thread that uses its objects. Further calls do no harm. */
export const useObjects = (): void => void initialise(null, SINGLE_THREAD);

export function createObject(classId: string, interfaceId: string): number {
  useObjects();
  const object = [0];
  const result = create(guid(classId), null, IN_PROCESS, guid(interfaceId), object);
  if (result < 0) throw new WindowsError('CoCreateInstance', result >>> 0);
  return object[0] ?? 0;
}

/** Gives another interface of the same object. */
export function interfaceOf(object: number, interfaceId: string): number {
  const other = [0];
  callMethod(object, 0, 'void *id, _Out_ uintptr *other', guid(interfaceId), other);
  return other[0] ?? 0;
}

export const release = (object: number): void => callMethod(object, 2, '');
