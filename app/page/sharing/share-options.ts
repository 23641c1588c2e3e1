// All ways to give a link away, as one block: share services, the system's own sheet, and copying.
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { type ShareService, shareServices, WITHOUT_LINK } from '../../shared/addresses/share-services.ts';
import { icon } from '../kit/icon.ts';
import { t, tAny } from '../texts.ts';
import { checkedLink, copyText, type FindApp, openService, shareTitle } from './handing-over.ts';

/** `main` says that nothing around the block matters more than the link. */
export function createShareOptions(app: FindApp, url: string, given: string, main = false): HTMLElement {
  const link = checkedLink(url);
  const title = shareTitle(given);
  const block = document.createElement('section');
  block.className = 'share-options';
  const busy = new Set<string>();
  let shownText = link;
  let hint = t('Du entscheidest im jeweiligen Dienst, an wen und ob du teilst.');

  const say = (text: string) => {
    hint = text;
    draw();
  };
  const field = () => block.querySelector('input') as HTMLInputElement;
  /** Lets each button hand over one thing at a time. */
  async function once(name: string, act: () => Promise<void>, failed: (error: Error) => void): Promise<void> {
    if (busy.has(name)) return;
    busy.add(name);
    await act().catch(failed);
    busy.delete(name);
    draw();
  }

  function follow(event: Event, { name, address }: ShareService): void {
    const around = app();
    if (!around) {
      const text =
        '{service} öffnet sich in einem neuen Tab. Falls der Browser ihn blockiert, erlaube diesen Tab oder kopiere den Link.';
      say(t(text, { service: name }));
      return;
    }
    event.preventDefault();
    const failed = ({ message }: Error) =>
      say(message || t('Der Dienst ist gerade nicht erreichbar. Der Link bleibt zum Kopieren bereit.'));
    const open = async () => {
      say(t('Öffne {service} …', { service: name }));
      await openService(around, address);
      say(t('{service} wurde an deinen Browser übergeben. Dort entscheidest du über das Teilen.', { service: name }));
    };
    void once(name, open, failed);
  }

  const copy = (button: string, text: string, includeTitle: boolean, successText: string) =>
    once(
      button,
      async () => {
        shownText = text;
        draw();
        await copyText(app, link, title, includeTitle);
        say(successText);
      },
      ({ message }) => {
        say(message);
        field().select();
      },
    );

  const viaSystem = () =>
    once(
      'system',
      async () => {
        say(t('Teilen-Auswahl geöffnet. Schließe sie dort, um abzubrechen.'));
        await navigator.share({ title, url: link });
        say(t('An die gewählte App übergeben.'));
      },
      ({ name }) =>
        say(
          name === 'AbortError'
            ? t('Teilen abgebrochen. Du kannst einen anderen Weg wählen.')
            : t('Die Teilen-Auswahl ist nicht verfügbar. Kopiere den Link oder wähle einen Dienst.'),
        ),
    );

  const outside = (service: ShareService, className: string, text: string): TemplateResult =>
    html`<a class=${className} href=${service.address} target="_blank" rel="noopener noreferrer" referrerpolicy="no-referrer"
      @click=${(event: Event) => follow(event, service)}>${text}</a>`;

  const byHand = (service: ShareService) => {
    const { name } = service;
    const successText = t('Text kopiert. Öffne {service} und füge ihn dort ein.', { service: name });
    return html`<li><button type="button" class="btn small line" @click=${() => copy(`copy ${name}`, `${title} ${link}`, true, successText)}>${t('{service} · Text kopieren', { service: name })}</button>
      ${outside(service, 'link', t('{service} öffnen', { service: name }))}</li>`;
  };

  function draw(): void {
    const sheet = !app() && 'share' in navigator;
    // Enter beside the link sends nothing: the field belongs to no form, whatever stands around this block.
    render(
      html`<label class="field"><span>${t('Teile den Moment')}</span><input class="input" form="" readonly aria-label=${t('Link zum Teilen')}
          .value=${shownText} @click=${({ target }: Event) => (target as HTMLInputElement).select()}></label>
        <div class="share-ways">${shareServices(link, title).map((service) => outside(service, 'btn line', service.name))}</div>
        <ul class="share-two">${WITHOUT_LINK.map((service) => byHand({ ...service, name: tAny(service.name) }))}</ul>
        <p class="note" role="status">${hint}</p>
        <div class="share-end">
          ${sheet ? html`<button type="button" class="btn line" ?disabled=${busy.has('system')} @click=${viaSystem}>${t('Weitere Apps …')}</button>` : nothing}
          <button type="button" class="btn ${main ? 'main' : 'soft'}" @click=${() => copy('copy', link, false, t('Link kopiert.'))}>${icon('link')}${t('Link kopieren')}</button>
        </div>`,
      block,
    );
  }
  draw();
  // With the focus, a field shows the place of its cursor: the beginning tells where the link leads.
  field().setSelectionRange(0, 0);
  return block;
}
