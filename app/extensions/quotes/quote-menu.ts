// The context menu's entry for selected text. The extension reads the text only when somebody chooses it.
import { createSerialQueue } from '../../shared/serial-queue.ts';
import type { BrowserApi, BrowserTab, MenuClick } from '../browser-api.ts';
import type { HiddenTabs } from '../hidden-tabs.ts';
import type { I18n } from '../i18n.ts';
import type { OpenPages } from '../open-pages.ts';
import type { Switches } from '../switches.ts';
import { quoteIn } from './quote.ts';

const ID = 'tivora-discuss-selection';

export interface QuoteMenuParts {
  readonly api: BrowserApi;
  readonly i18n: I18n;
  readonly switches: Switches;
  readonly hidden: HiddenTabs;
  /** Comes when it is known which tabs are hidden. */
  readonly known: Promise<unknown>;
  readonly open: OpenPages;
}

export function createQuoteMenu({ api, i18n, switches, hidden, known, open }: QuoteMenuParts) {
  const inTurn = createSerialQueue();

  async function createEntry(): Promise<void> {
    await Promise.all([i18n.ready, switches.ready()]);
    // An entry from before outlives the worker, and has perhaps another language.
    await api.contextMenus.removeAll();
    if (!switches.now().quotes) return;
    const documentUrlPatterns = ['https://*/*', 'http://*/*'];
    const entry = { id: ID, title: i18n.t('discussSelection'), contexts: ['selection'], documentUrlPatterns };
    await new Promise<void>((done) => {
      api.contextMenus.create(entry, () => {
        // An error that nobody reads would show among those of the extension.
        void api.runtime.lastError;
        done();
      });
    });
  }
  const update = () => void inTurn(createEntry).catch(() => undefined);

  async function discuss(click: MenuClick, clicked: BrowserTab | undefined): Promise<void> {
    await Promise.all([switches.ready(), known]);
    if (!switches.now().quotes) return;
    const { id } = clicked ?? {};
    if (!clicked || id === undefined || !hidden.shows(id)) return void open.notice('quote-protected');
    const tab = await api.tabs.get(id).catch(() => undefined);
    const found = quoteIn(click, clicked, tab);
    if (typeof found === 'string') void open.notice(found);
    else await open.quote(found.quote, found.source);
  }

  api.contextMenus.onClicked.addListener((click, tab) => {
    if (click.menuItemId === ID) discuss(click, tab).catch(() => void open.notice('quote-open-failed'));
  });
  i18n.onChange(update);
  update();

  return { update };
}
