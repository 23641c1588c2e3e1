// The middle of the window while no chat is open: everybody's first screen.
import { html, type TemplateResult } from 'lit-html';
import { icon } from '../../../page/kit/icon.ts';
import { placed } from '../../../page/kit/place.ts';
import { t } from '../../../page/texts.ts';
import { openAddWebsite } from '../pages/add-website.ts';
import { openPairing } from '../pages/pairing-dialog.ts';

const broken = (text: string) => text.split('\n').map((line, index) => (index ? html` <br>${line}` : line));

export const welcome = (paused: boolean): TemplateResult => html`<section id="welcome" class="hello">
  <svg class="scene placed" ${placed('hoehenweg.example')} width="620" height="200" viewBox="0 0 620 200"
    aria-hidden="true"><use href="#scene-welcome"></use></svg>
  <span class="eyebrow">${t('DAS WEB HAT JETZT GESPRÄCHE.')}</span>
  <h1>${broken(paused ? t('Eine kleine Pause.\nBis gleich.') : t('Du bist bestimmt\nnicht allein hier.'))}</h1>
  <p>${broken(
    paused
      ? t('Du bist gerade in keinem Chat sichtbar.\nMit „Fortsetzen“ bist du wieder dabei.')
      : t('Triff Menschen, die gerade dieselbe Webseite\noffen haben. Jeder Tab ist ein Gespräch.'),
  )}</p>
  <div class="acts" ?hidden=${paused}>
    <button type="button" class="btn main huge" @click=${openPairing}>${t('Browser verbinden')} ${icon('ext')}</button>
    <button type="button" class="btn line huge" @click=${openAddWebsite}>
      ${t('Erst eine Webseite manuell ausprobieren')}
    </button>
  </div>
  <ul>
    <li>${icon('presence', 's')}${t('Alle geöffneten Tabs')}</li>
    <li>${icon('layer', 's')}${t('Läuft im Infobereich')}</li>
  </ul>
</section>`;
