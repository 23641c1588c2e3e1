// Started by a browser, under the app's own Node. Nothing but the answer may reach the standard output.
import { openSystem } from '../../../platform/system/open-system.ts';
import { loadInspectProcess } from '../../../platform/system/processes.ts';
import { frame, serve } from './native-host.ts';

const answer = await serve({
  args: process.argv.slice(2),
  profile: process.env.TIVORA_NATIVE_PROFILE,
  input: process.stdin,
  system: await openSystem(),
  inspect: await loadInspectProcess(),
});
process.stdout.write(frame(answer), () => process.exit(0));
