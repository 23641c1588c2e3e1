// Shows one notification and ends. Windows' newest calls are the easiest to get wrong, and a wrong one takes its process
// along: so they run in one of their own, and its exit code says how it went.
import { text } from 'node:stream/consumers';
import koffi from 'koffi';
import { callMethod, guid, interfaceOf } from './com.ts';
import { WindowsError } from './native.ts';
import { SHOWN, UNWANTED } from './notices.ts';

const combase = koffi.load('combase.dll');
const initialise = combase.func('int32 __stdcall RoInitialize(uint32 how)');
const createString = combase.func(
  'int32 __stdcall WindowsCreateString(str16 text, uint32 length, _Out_ uintptr *result)',
);
const activate = combase.func('int32 __stdcall RoActivateInstance(uintptr kind, _Out_ uintptr *result)');
const factory = combase.func(
  'int32 __stdcall RoGetActivationFactory(uintptr kind, void *interfaceId, _Out_ uintptr *result)',
);

const XML = 'Windows.Data.Xml.Dom.XmlDocument';
const AS_READER = '6CD0E74E-EE65-4489-9EBF-CA43E87BA637';
const AS_DOCUMENT = 'F7F3A506-1E87-42D6-BCFB-B8C809FA5494';
const TOAST = 'Windows.UI.Notifications.ToastNotification';
const TOAST_FACTORY = '04124B20-82C6-4229-B109-FD9ED4662B53';
const MANAGER = 'Windows.UI.Notifications.ToastNotificationManager';
const MANAGER_FACTORY = '50AC103F-D235-4598-BBEF-98FE4D1A3AD4';

/** Gives what the call writes into its last argument. */
function resultOf(name: string, call: (result: number[]) => number): number {
  const result = [0];
  const code = call(result);
  if (code < 0) throw new WindowsError(name, code >>> 0);
  return result[0] ?? 0;
}

// These texts are never freed: the process ends in a moment.
const string = (value: string) =>
  resultOf('WindowsCreateString', (result) => createString(value, value.length, result));
const factoryOf = (kind: string, interfaceId: string) =>
  resultOf(kind, (result) => factory(string(kind), guid(interfaceId), result));

/** Calls the method at that place, and gives the object that it makes. */
const callFor = (object: number, place: number, value: number) =>
  resultOf(`method ${place}`, (result) => {
    callMethod(object, place, 'uintptr value, _Out_ uintptr *result', value, result);
    return 0;
  });

function show(appId: string, xml: string): number {
  initialise(1);
  const document = resultOf(XML, (result) => activate(string(XML), result));
  callMethod(interfaceOf(document, AS_READER), 6, 'uintptr text', string(xml));
  const toast = callFor(factoryOf(TOAST, TOAST_FACTORY), 6, interfaceOf(document, AS_DOCUMENT));
  const notifier = callFor(factoryOf(MANAGER, MANAGER_FACTORY), 7, string(appId));
  // The call that shows a toast succeeds even when the user has switched them off: so ask first.
  const setting = [0];
  callMethod(notifier, 8, '_Out_ int32 *setting', setting);
  if (setting[0] !== 0) return UNWANTED;
  callMethod(notifier, 6, 'uintptr toast', toast);
  return SHOWN;
}

if (import.meta.main) {
  // The message comes by standard input: other programs can read a command line.
  const { appId, xml } = JSON.parse(await text(process.stdin)) as { appId: string; xml: string };
  process.exitCode = show(appId, xml);
}
