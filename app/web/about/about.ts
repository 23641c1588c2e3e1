// What the pages about Tivora have beyond their text, where scripts run.
import { startDocument } from '../start-document.ts';

startDocument();

/** What tells the visitor's browser: its own button comes to the fore. */
const SIGNS = [
  ['edge', 'Edg/'],
  ['firefox', 'Firefox/'],
  ['chrome', 'Chrome/'],
] as const;
const [browserName] = SIGNS.find(([, sign]) => navigator.userAgent.includes(sign)) ?? [];
const tone = document.querySelector('.btn.main') ? 'soft' : 'main';
document.querySelector(`[data-browser="${browserName}"] .btn`)?.classList.replace('line', tone);
