// Shortcut files, with the application id that groups an app's windows and notifications.
import type { Shortcut } from '../system.ts';
import { callMethod, createObject, interfaceOf, release } from './com.ts';
import { APP_ID, AS_PROPERTIES, setTextProperty } from './properties.ts';

const SHELL_LINK = '00021401-0000-0000-C000-000000000046';
const AS_LINK = '000214F9-0000-0000-C000-000000000046';
const AS_FILE = '0000010B-0000-0000-C000-000000000046';

export function writeShortcut(file: string, { target, folder, description, icon, appId }: Shortcut): void {
  const link = createObject(SHELL_LINK, AS_LINK);
  try {
    callMethod(link, 20, 'str16 path', target);
    callMethod(link, 9, 'str16 folder', folder);
    callMethod(link, 7, 'str16 description', description);
    callMethod(link, 17, 'str16 icon, int place', icon, 0);
    const properties = interfaceOf(link, AS_PROPERTIES);
    setTextProperty(properties, APP_ID, appId);
    callMethod(properties, 7, '');
    release(properties);
    const asFile = interfaceOf(link, AS_FILE);
    callMethod(asFile, 6, 'str16 file, int remember', file, 1);
    release(asFile);
  } finally {
    release(link);
  }
}
