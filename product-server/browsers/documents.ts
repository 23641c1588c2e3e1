// What the extension and the app look up about the extension itself.
import { BUILT, officialDefaults } from '../../app/shared/browsers/plugin-versions.ts';

const { chromium, firefox } = officialDefaults();
const inStore = (version: string | null) => (version ? { published: true, version } : { published: false });

export const DOCUMENTS: Readonly<Record<string, object>> = {
  '/versions.json': {
    // In the stores, for the app.
    officialPlugins: { schema: 1, chromium: inStore(chromium), firefox: inStore(firefox) },
    // On the download page, for the extension itself.
    chromium: { version: BUILT.chromium },
    firefox: { version: BUILT.firefox },
  },
  /** The popup's colours and notices: the built-in ones, and none. */
  '/browser-extension-appearance.json': { schema: 1 },
};
