import { html } from 'lit-html';
import { ref } from 'lit-html/directives/ref.js';
import { cssValues } from '../../../page/kit/css-values.ts';
import { openDialog } from '../../../page/kit/dialog.ts';
import { failureText } from '../../../page/kit/failure.ts';
import { keepTyped } from '../../../page/kit/form.ts';
import { icon } from '../../../page/kit/icon.ts';
import { manageInstitutions } from '../../../page/membership/institutions.ts';
import { colorOf } from '../../../page/membership/person-marks.ts';
import { t, tAny } from '../../../page/texts.ts';
import { tryAgain } from '../../../page/try-again.ts';
import { INSTITUTION_COLORS, type Institution, SUSPENDED } from '../../../shared/membership/institutions.ts';
import { item, type OpenSection } from '../section.ts';

export const openInstitution: OpenSection = (page) => {
  let institutions: readonly Institution[] = [];
  let problem = '';
  const retry = tryAgain(load);
  async function load(): Promise<void> {
    try {
      ({ items: institutions } = await page.ask('organization-get', { memberOffset: 0 }));
      problem = '';
    } catch (error) {
      problem = failureText(error);
      retry.after(error);
    }
    page.redraw();
  }
  void load();

  function manage(): void {
    const changed = () => {
      void load();
      void page.refresh();
    };
    const draw = (host: Element | undefined) => {
      // The view draws itself once its place stands on the page.
      if (host) queueMicrotask(() => manageInstitutions(host as HTMLElement, page.ask, { mayBegin: true, changed }));
    };
    const dialog = openDialog({
      heading: t('Unternehmen & Institution'),
      className: 'institution-dialog',
      body: () => html`<section class="institution" ${ref(draw)}></section>`,
    });
    keepTyped(dialog);
  }
  const act = (words: string, name = words) =>
    html`<button type="button" class="btn line" aria-label=${name} @click=${manage}>${words}</button>`;

  const spokenFor = ({ name, color, membershipStatus, suspended, public: { verificationLabel } }: Institution) => {
    const state =
      membershipStatus === 'invited'
        ? t('Einladung wartet auf deine Bestätigung')
        : suspended
          ? t(SUSPENDED)
          : t('Dein persönlicher Vertreterzugang ist öffentlich gekennzeichnet.');
    return item({
      heading: html`<span class="of" dir="auto" ${cssValues({ org: colorOf(INSTITUTION_COLORS[color]) })}>${icon('org', 's')}${name}</span>`,
      text: `${tAny(verificationLabel)} · ${state}`,
      act: act(t('Verwalten'), t('Institution verwalten')),
    });
  };
  return {
    heading: t('Unternehmen & Institution'),
    id: 'account-institution',
    items: () =>
      institutions.length
        ? institutions.map(spokenFor)
        : item({
            heading: t('Du möchtest als Vertreter einer Firma auftreten?'),
            text:
              problem ||
              t('Du kannst dein persönliches Konto als namentlichen Vertreter einer Institution kennzeichnen.'),
            act: act(t('Einrichten')),
          }),
  };
};
