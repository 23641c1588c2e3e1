// The help on the web site's pages, and what the operators have to say there.

import { askFromPage } from '../shared/page/support/ask-from-page.ts';
import { createHelpAssistant } from '../shared/page/support/help-assistant.ts';
import { startOperatorMessages } from '../shared/page/support/messages/install.ts';
import { installLauncher } from '../shared/page/support/site-launcher.ts';
import { languageOf } from '../shared/texts/language.ts';

/** With its button at the left edge. */
export function startHelp(): void {
  const help = createHelpAssistant({
    ...askFromPage('website'),
    surface: 'website',
    origin: location.origin,
    language: () => languageOf(document.documentElement.lang) ?? 'de',
  });
  Object.assign(globalThis, help);
  installLauncher(help.TivoraHelpAssistant.open);
  startOperatorMessages({ openHelp: () => help.TivoraHelpAssistant.open() });
}
