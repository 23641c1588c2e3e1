// Which version of the console is shown.
import type { ControlVersion } from '../../../../shared/console/control-version.ts';

/** The version that is shown: a host that shows the console may bring another record. */
export const controlVersion = (): ControlVersion | undefined =>
  (globalThis as { readonly TivoraControlVersion?: ControlVersion }).TivoraControlVersion;

const THREE_NUMBERS = /^\d+\.\d+\.\d+$/;

export const isConfirmed = (record: ControlVersion | undefined): record is ControlVersion & { version: string } =>
  THREE_NUMBERS.test(record?.version ?? '');
