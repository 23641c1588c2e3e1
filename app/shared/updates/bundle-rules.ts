// Which files an interface bundle may bring. Pages only: what runs in the main process comes with an installer.

const NAME = '[A-Za-z0-9_-][A-Za-z0-9_./-]*';
const ALLOWED = [
  new RegExp(`^(?:desktop/ui|shared)/${NAME}\\.(?:html|css|js|svg|png|ico|webp|woff|woff2)$`),
  new RegExp(`^desktop/ui/vendor/${NAME}\\.(?:txt|json)$`),
  /^desktop\/(?:icon|window-icon)\.(?:png|ico)$/,
];

export const rendererPath = (path: string): boolean =>
  path.length <= 240 && !path.includes('..') && !path.includes('//') && ALLOWED.some((rule) => rule.test(path));

export const MAIN_PAGE = 'desktop/ui/index.html';
/** The pages of a Second Layer: in a window of its own, and in the main window. */
export const LAYER_PAGE = 'desktop/ui/layer-window.html';
export const LAYER_FRAME = 'desktop/ui/layer-embed.html';
/** The page of the Control Room. */
export const ADMIN_PAGE = 'desktop/ui/admin.html';
export const BUNDLE_LIMITS = { payload: 20_971_520, files: 15_728_640, count: 250 } as const;
