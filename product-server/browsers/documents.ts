// What the extension and the app look up about the extension itself.
import { BUILT, officialDefaults } from '../../app/shared/browsers/plugin-versions.ts';

const { chromium, firefox } = officialDefaults();
const inStore = (version: string | null) => (version ? { published: true, version } : { published: false });

export const DOCUMENTS: Readonly<Record<string, object>> = {
  '/versions.json': {
    // The versions in the stores, for the app.
    officialPlugins: { schema: 1, chromium: inStore(chromium), firefox: inStore(firefox) },
    // The versions on the download page, for the extension itself.
    chromium: { version: BUILT.chromium },
    firefox: { version: BUILT.firefox },
  },
  /** The popup's colours and notices: the colours are the built-in ones, and there are no notices. */
  '/browser-extension-appearance.json': { schema: 1 },
};
