// The "⋯" at what people wrote, showed or said: share it, report it, and take back what is one's own.
//   html`… ${contentMenu({ kind: 'content', id, public: true, canDelete, onDelete: () => …})}`
// It is a piece of the template that shows the thing, and nothing at all where it would be empty. The reader is
// compared when it is drawn, when it opens, and when a deletion is confirmed: what one account was offered is none of
// the next.
import { html, nothing, type TemplateResult } from 'lit-html';
import { icon } from '../../../page/kit/icon.ts';
import { closeMenuAt, type MenuEntries, type MenuEntry, openMenu } from '../../../page/kit/options-menu.ts';
import { toast } from '../../../page/kit/toast.ts';
import { t } from '../../../page/texts.ts';
import type { ShareKind } from '../../../shared/addresses/share-target.ts';
import type { ChatMessage } from '../../../shared/chat/chat-protocol.ts';
import { done } from '../ground/asking.ts';
import { request } from '../ground/bridge.ts';
import { appState, onState } from '../ground/state.ts';
import { type ContentTarget, isDeletable, isPublic, isTarget, ownMessage, readerKey } from './content-target.ts';
import { askToDelete, deleteLabel } from './delete-question.ts';
import { copyPublicLink, sharePublicly } from './public-link.ts';
import { openReport } from './report-form.ts';
import { shareOriginal } from './share-original.ts';

/** The target and its reader, as they were when the button was drawn. */
interface Drawn {
  readonly target: ContentTarget;
  readonly reader: string;
  readonly deletable: boolean;
}

let opened: HTMLElement | undefined;
let reader: string | undefined;

export const closeContentMenu = (): void => void (opened && closeMenuAt(opened));

function follow(): void {
  if (reader === undefined) {
    window.addEventListener('resize', closeContentMenu);
    onState((state) => {
      if (reader !== readerKey(state) || !opened?.isConnected) closeContentMenu();
      reader = readerKey(state);
    });
  }
  reader = readerKey(appState());
}

function entriesOf({ target, reader: before, deletable }: Drawn): MenuEntries {
  const { kind, id, canReport } = target;
  const all: (MenuEntry | 'line')[] = [];
  if (isPublic(target)) {
    const copy = async () => {
      await copyPublicLink(kind, id);
      toast(t('Öffentlicher Link bereit.'), { longer: true });
    };
    const onTimeline = () => shareOriginal(kind as ShareKind, id);
    all.push(
      { label: t('Öffentlich teilen …'), sign: 'share', run: () => sharePublicly(kind, id) },
      { label: t('Link kopieren'), sign: 'link', run: copy },
      { label: t('In meiner Chronik teilen'), sign: 'person', run: onTimeline },
    );
    const report = kind === 'user' ? t('Profil melden') : t('Inhalt melden');
    if (canReport !== false) all.push('line', { label: report, sign: 'flag', run: () => openReport(kind, id) });
  }
  if (deletable && before === readerKey(appState()) && isDeletable(appState(), target)) {
    if (all.length) all.push('line');
    all.push({ label: deleteLabel(target), sign: 'trash', danger: true, run: () => askToDelete(target) });
  }
  return all;
}

function open(button: HTMLElement, drawn: Drawn): void {
  const entries = entriesOf(drawn);
  if (!entries.length) {
    toast(t('Öffne den Beitrag nach der Anmeldung erneut.'), { longer: true });
    return;
  }
  follow();
  opened = button;
  openMenu(button, entries, t('Beitragsaktionen'));
}

export function contentMenu(target: ContentTarget): TemplateResult | typeof nothing {
  const state = appState();
  const deletable = isDeletable(state, target);
  if (target.deleted || !isTarget(target) || !(isPublic(target) || deletable)) return nothing;
  const drawn: Drawn = { target, deletable, reader: readerKey(state) };
  const name = target.kind === 'user' ? t('Profilaktionen') : t('Beitragsaktionen');
  return html`<button type="button" class="btn icon deeds" title=${name} aria-label=${name} aria-haspopup="menu" aria-expanded="false"
    @click=${({ currentTarget }: Event) => open(currentTarget as HTMLElement, drawn)}>${icon('more')}</button>`;
}

/** The menu of a message in a public chat. */
export function messageMenu(message: ChatMessage): TemplateResult | typeof nothing {
  const own = ownMessage(appState(), message);
  return contentMenu({
    kind: 'chat',
    id: message.id,
    public: true,
    canReport: !own.canDelete,
    ...own,
    onDelete: () =>
      done(
        request('delete-message', { id: message.id, room: message.room }),
        t('Die Löschung konnte nicht bestätigt werden.'),
      ),
  });
}
