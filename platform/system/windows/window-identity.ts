// Stamps a window with the app that it belongs to, though another program shows it.
import type { WindowIdentity } from '../../shell/shell.ts';
import { callMethod, guid, release } from './com.ts';
import { shell32 } from './native.ts';
import { APP_ID, AS_PROPERTIES, setTextProperty } from './properties.ts';

const RELAUNCH_COMMAND = 2;
const RELAUNCH_ICON = 3;
const RELAUNCH_NAME = 4;

const propertiesOf = shell32.func(
  'int32 __stdcall SHGetPropertyStoreForWindow(intptr window, void *id, _Out_ uintptr *store)',
);

/** False where Windows doesn't let us: the window then only lacks its name in the task bar's menu. */
export function identifyWindow(window: number, identity: WindowIdentity): boolean {
  const found = [0];
  if (propertiesOf(window, guid(AS_PROPERTIES), found) < 0) return false;
  const store = found[0] ?? 0;
  try {
    setTextProperty(store, APP_ID, identity.appId);
    setTextProperty(store, RELAUNCH_COMMAND, identity.relaunchCommand);
    setTextProperty(store, RELAUNCH_ICON, `${identity.appIconPath},${identity.appIconIndex}`);
    setTextProperty(store, RELAUNCH_NAME, identity.relaunchDisplayName);
    callMethod(store, 7, '');
    return true;
  } catch {
    return false;
  } finally {
    release(store);
  }
}
