// Who is in a conversation, and what its leader can change about it.
import { html } from 'lit-html';
import { openDialog } from '../../../page/kit/dialog.ts';
import { openConfirm, openForm } from '../../../page/kit/form.ts';
import { longList } from '../../../page/kit/long-list.ts';
import { toast } from '../../../page/kit/toast.ts';
import { t } from '../../../page/texts.ts';
import type { ConversationOperation, MessagePage } from '../../../shared/conversations/conversation-actions.ts';
import type { ConversationMember } from '../../../shared/conversations/conversations.ts';
import { UserError } from '../../../shared/user-error.ts';
import { face, memberName } from '../faces/avatars.ts';
import { markedMember, nameLink } from '../faces/name-link.ts';
import { askServer } from '../ground/ask-server.ts';
import { closeForOthers } from '../ground/close-for-others.ts';
import { friendPicker } from '../people/friend-picker.ts';

export function openMembers({
  about: { conversation, members },
  ownId,
  invites = false,
  changed,
  left,
}: {
  readonly about: Pick<MessagePage, 'conversation' | 'members'>;
  readonly ownId: string;
  /** Whether the dialogue begins with an invitation, if its reader may invite. */
  readonly invites?: boolean;
  /** Called after a change. Gives the members as they are then, as far as somebody knows. */
  changed(): Promise<readonly ConversationMember[] | undefined>;
  left(): void;
}): void {
  const { id, type, name, owner } = conversation;
  let shownMembers = members;
  const leads = type === 'group' && owner === ownId;
  const act = async (operation: ConversationOperation, then: () => unknown = changed) => {
    await askServer('conversation-manage', { conversation: id, ...operation });
    dialog.close();
    then();
    return { ok: true };
  };
  const remove = ({ user, username }: ConversationMember) =>
    closeForOthers(
      openConfirm({
        heading: t('Mitglied entfernen?'),
        text: html`${memberName({ user }, username)}${t(
          'Der bisherige Verlauf bleibt für die übrigen Mitglieder erhalten.',
        )}`,
        send: t('Bestätigen'),
        repeats: true,
        submit: () => act({ operation: 'remove', username }),
      }),
    );
  const transfer = ({ user, username }: ConversationMember) =>
    closeForOthers(
      openConfirm({
        heading: t('Gruppenleitung übertragen?'),
        text: html`${memberName({ user }, username)}${t('Diese Person kann anschließend die Gruppe verwalten.')}`,
        send: t('Bestätigen'),
        repeats: true,
        submit: () => act({ operation: 'transfer', username }),
      }),
    );
  const leave = () =>
    closeForOthers(
      openConfirm({
        heading: t('Gruppe verlassen?'),
        text: t('Danach hast du keinen Zugriff mehr. Der Verlauf bleibt für die anderen Mitglieder erhalten.'),
        send: t('Bestätigen'),
        repeats: true,
        submit: () =>
          act({ operation: 'leave' }, left).catch((error: unknown) => {
            // The answer to the first press was lost: they have left.
            if (!(error instanceof UserError) || error.status !== 404) throw error;
            dialog.close();
            left();
            return { ok: true };
          }),
      }),
    );
  const invite = () => {
    const form = openForm({
      heading: t('Zur Gruppe einladen'),
      send: t('Einladen'),
      repeats: true,
      fields: () => html`<label class="field"><span>${t('Benutzername')}</span>
        <input class="input" name="username" required maxlength="24" aria-describedby="invite-help"></label>
        <p class="note" id="invite-help">${t('Wer beitritt, sieht auch, was bisher geschrieben wurde.')}</p>`,
      async submit(data) {
        const username = String(data.get('username'));
        await askServer('conversation-manage', { conversation: id, operation: 'invite', username });
        toast(t('Einladung gesendet.'));
        void changed().then((now) => {
          shownMembers = now ?? shownMembers;
          dialog.redraw();
        });
        return { ok: true };
      },
    });
    closeForOthers(form);
    const field = form.element.querySelector('input');
    if (field) friendPicker(field, form.element);
  };
  const rename = () =>
    closeForOthers(
      openForm({
        heading: t('Gruppenname'),
        send: t('Speichern'),
        repeats: true,
        fields: () => html`<label class="field"><span>${t('Name')}</span>
        <input class="input" name="name" dir="auto" required maxlength="100" value=${name}></label>`,
        submit: (data) => act({ operation: 'rename', name: String(data.get('name')) }),
      }),
    );

  const row = (member: ConversationMember) => html`<li>${face({ user: member.user }, member.username)}
    <span>${nameLink(markedMember(member.user, member), member.username)}<small>${member.status === 'invited' ? t('eingeladen') : t('Mitglied')}</small></span>
    ${
      leads && member.user !== ownId
        ? html`${member.status === 'active' ? html`<button type="button" class="btn small quiet" @click=${() => transfer(member)}>${t('Leitung übertragen')}</button>` : ''}
          <button type="button" class="btn small quiet" @click=${() => remove(member)}>${t('Entfernen')}</button>`
        : ''
    }</li>`;
  const dialog = openDialog({
    heading: t('Mitglieder'),
    className: 'group-members',
    body: () => html`<ul>${longList(shownMembers, ({ user }) => user, row)}</ul>`,
    foot: ({ close }) => html`${
      leads
        ? html`<button type="button" class="btn soft" @click=${invite}>${t('Mitglied einladen')}</button>
          <button type="button" class="btn line" @click=${rename}>${t('Gruppe umbenennen')}</button>`
        : ''
    }${type === 'group' ? html`<button type="button" class="btn quiet bad" @click=${leave}>${t('Gruppe verlassen')}</button>` : ''}
      <button type="button" class="btn quiet out" @click=${close}>${t('Schließen')}</button>`,
  });
  closeForOthers(dialog);
  if (invites && leads) invite();
}
