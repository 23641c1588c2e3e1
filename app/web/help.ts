// The help on the web site's pages, and what the operators have to say there.

import { askFromPage } from '../page/support/ask-from-page.ts';
import { createHelpAssistant } from '../page/support/help-assistant.ts';
import { startOperatorMessages } from '../page/support/messages/install.ts';
import { installLauncher } from '../page/support/site-launcher.ts';
import { languageOf } from '../shared/texts/language.ts';

/** Starts the help and the messages of the operators, with the help's button at the left edge. */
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
