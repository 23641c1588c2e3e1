// The console's own version, apart from those of the app and of the web site.

export interface ControlVersion {
  readonly version?: string;
  readonly label?: string;
  readonly build?: number;
  readonly designVersion?: string;
}

export const TivoraControlVersion: Required<ControlVersion> = Object.freeze({
  version: '0.2.41',
  label: 'CTRL.0.26.2.41',
  build: 2026111502,
  designVersion: 'D34',
});
