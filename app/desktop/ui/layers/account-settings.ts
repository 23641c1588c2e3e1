// What a member hears of, and whom they have blocked.
import { html, type TemplateResult } from 'lit-html';
import { drawNews } from '../../../page/kit/blind-press.ts';
import { longList } from '../../../page/kit/long-list.ts';
import { t, tAny } from '../../../page/texts.ts';
import { tryAgain } from '../../../page/try-again.ts';
import type { LayerPreferences } from '../../../shared/layers/layer-actions.ts';
import type { Text } from '../../../shared/texts/sources.ts';
import { shownName } from '../chat/guests.ts';
import { blockMember, unblockGuest } from '../faces/relations.ts';
import { askServer } from '../ground/ask-server.ts';
import { pressOnce } from '../ground/press-once.ts';
import { appState } from '../ground/state.ts';
import { sayWhy } from '../writing/bookmarks.ts';
import { staysHere } from './arrangement.ts';
import { createTicks } from './ticks.ts';
import type { ViewContext } from './views.ts';

/** The names of what a member can be told of. */
type NotificationNames = Partial<Readonly<Record<keyof LayerPreferences, Text>>>;

interface Blocked {
  readonly id: string;
  readonly name: string;
  unblock(): Promise<void>;
}

/** Guests and anonymous readers have no such settings, and the server isn't asked for them. */
export function createAccountSettings(
  context: Pick<ViewContext, 'signal' | 'redraw' | 'say'>,
  notificationNames: NotificationNames,
): () => TemplateResult | '' {
  const { signal, redraw } = context;
  const ticks = createTicks<string>(redraw);
  let prefs: LayerPreferences | undefined;
  let blocked: readonly Blocked[] | undefined;

  async function act(work: () => Promise<unknown>): Promise<void> {
    try {
      await work();
    } catch (error) {
      if (!signal.aborted) sayWhy(context, error);
    }
    if (!signal.aborted) drawNews(redraw);
  }
  const load = async () => {
    // Both are read anew, because other places change them, too.
    const [kept, { users, guests = [] }] = await Promise.all([
      askServer('prefs', { prefs: {} }),
      askServer('blocked', {}),
    ]).catch((error) => {
      retry.after(error);
      throw error;
    });
    retry.stop();
    prefs = kept.prefs;
    blocked = [
      ...users.map(({ id, username }) => ({ id, name: username, unblock: () => blockMember(username, false) })),
      ...guests.map(({ id, name }) => ({ id, name: shownName(name), unblock: () => unblockGuest(id) })),
    ];
  };
  const retry = tryAgain(() => act(() => load().then(() => context.say(''))), signal);
  const choose = (key: string) => (value: boolean) =>
    act(async () => {
      const ask = () => askServer('prefs', { prefs: { [key]: value } });
      const { prefs: stored } = (await pressOnce(`preference ${key}`, ask)) ?? {};
      if (!stored) return;
      // Answers to several changes come in any order.
      prefs = { ...stored, ...prefs, [key]: stored[key as keyof LayerPreferences] };
      context.say(t('Einstellung gespeichert.'));
    });
  if (!staysHere(appState())) void act(load);

  const notificationChoice = ([key, name]: [string, string]) => {
    const on = ticks.isOn(key, prefs?.[key as keyof LayerPreferences] === true);
    return html`<li><label class="check"><input type="checkbox" .checked=${on}
      @change=${(event: Event) => ticks.turn(key, event, choose(key))}><span>${tAny(name)}</span></label></li>`;
  };
  const user = ({ id, name, unblock }: Blocked) =>
    html`<li><button type="button" class="btn line small wraps" @click=${() => act(() => pressOnce(`block ${id}`, unblock).then(load))}>${t('{user} · Blockierung aufheben', { user: name })}</button></li>`;

  return () =>
    prefs && blocked
      ? html`<h3>${t('Sichtbarkeit & Hinweise')}</h3><ul>${Object.entries(notificationNames).map(notificationChoice)}</ul>
          <h3>${t('Blockierte Nutzer')}</h3>
          ${blocked.length ? html`<ul>${longList(blocked, ({ id }) => id, user)}</ul>` : html`<p class="note">${t('Keine blockierten Nutzer.')}</p>`}`
      : '';
}
