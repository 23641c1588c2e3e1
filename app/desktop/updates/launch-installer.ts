// Starts the worker that installs an update once the app has ended.
import { HandoffError, type LaunchInstaller } from './handoff.ts';

export const launchInstaller: LaunchInstaller = async () => {
  throw new HandoffError('No worker is there yet', { code: 'UPDATE_NATIVE_HELPER_UNAVAILABLE', nativeStopped: true });
};
