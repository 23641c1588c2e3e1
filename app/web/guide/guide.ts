// What the guide's pages have beyond their text, where scripts run: size and design as its reader likes them, and the help.

import { openContentScale } from '../../page/display/content-scale.ts';
import { openDesignTheme } from '../../page/display/design-theme.ts';
import { closeByBackdrop } from '../../page/kit/dismissal.ts';
import { TivoraAppI18n } from '../../page/texts.ts';
import { startHelp } from '../help.ts';

// Each language has its own page.
const { lang } = document.documentElement;
TivoraAppI18n.start({ getItem: () => lang, setItem: async () => ({ ok: false }) });
document.getElementById('display')?.append(openContentScale('site') ?? '', openDesignTheme('site'));
closeByBackdrop();
startHelp();

/** On a narrow screen the topics stand in one row, longer than the screen. */
function showTopic(): void {
  const row = document.querySelector('.topics');
  const topic = document.getElementById(location.hash.slice(1))?.dataset.topic;
  const link = row?.querySelector<HTMLElement>(`[href="#${topic}"]`);
  if (row && link) row.scrollLeft = link.offsetLeft - (row.clientWidth - link.offsetWidth) / 2;
}
addEventListener('hashchange', showTopic);
showTopic();
