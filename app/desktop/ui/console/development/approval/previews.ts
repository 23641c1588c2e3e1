// Previews of a state that nobody sees yet, as its users will have it: in a tab, or in three widths beside the console.
// What runs there has no part in the console, whatever it tries: the server sees to that, and so does the frame.
import { html, nothing, type TemplateResult } from 'lit-html';
import { openDialog } from '../../../../../page/kit/dialog.ts';
import { icon } from '../../../../../page/kit/icon.ts';
import { saveFile } from '../../../../../page/kit/save-file.ts';
import type { ReleaseArea, ReviewWorkspace, WorkingState } from '../../../../../shared/console/review-workspace.ts';
import { UserError } from '../../../../../shared/user-error.ts';
import type { DevelopmentPage } from '../ground/controls.ts';
import { isPreview, previewAddress, tabLink } from '../ground/links.ts';

const NATIVE = '@native';
const MOBILE = '@mobile:';
const WIDTHS = { Telefon: 390, Tablet: 768, Desktop: 1280 } as const;

type PageLink = ReleaseArea['links'][number];

const inPixels = (width: number) => `${width.toLocaleString('de-DE', { useGrouping: false })} px`;

function mobile(page: DevelopmentPage, working: WorkingState, path: string, label: string): void {
  const address = previewAddress(working, path);
  if (!/^[A-Za-z0-9./-]+$/.test(path) || !isPreview(address)) throw UserError.of('Ungültiger Vorschaupfad');
  let width: number = WIDTHS.Telefon;
  const choose = (wanted: number) => () => {
    width = wanted;
    dialog.redraw();
  };
  const { signal } = page.console;
  const dialog = openDialog({
    heading: label,
    className: 'preview',
    intro: () =>
      html`<div class="acts" role="group" aria-label="Breite">${Object.entries(WIDTHS).map(
        ([name, each]) =>
          html`<button type="button" class="btn small ${each === width ? 'soft' : 'line'}" aria-pressed=${each === width}
          @click=${choose(each)}>${name} · ${inPixels(each)}</button>`,
      )}</div><p class="note">Darstellungsprüfung des vollständigen Arbeitsstands. Breite wählbar; bei schmalem Fenster horizontal verschieben.</p>`,
    body: () => html`<iframe title=${label} src=${address} sandbox="allow-scripts allow-forms allow-popups"
      style="width: ${width}px"></iframe>`,
  });
  signal.addEventListener('abort', dialog.close, { signal: dialog.signal });
}

async function nativeAccess(page: DevelopmentPage, { id, digest }: WorkingState): Promise<void> {
  const { access } = await page.query({ action: 'native-access', id, digest });
  saveFile('preview-access.json', 'application/json', [JSON.stringify(access, null, 2)]);
}

export function previewLinks(
  { id, links }: ReleaseArea,
  { working, components }: ReviewWorkspace,
  page: DevelopmentPage,
): TemplateResult | typeof nothing {
  if (id === 'server') {
    return html`<p class="note all">Servertechnik im Arbeitsstand · technische Änderungen ohne eigenen Oberflächenbereich. Nachweise und Prüfergebnisse stehen bei den Änderungspunkten.</p>`;
  }
  if (!working || links.length === 0) return nothing;
  const press = (label: string, run: () => unknown) =>
    html`<button type="button" class="btn line small" @click=${page.act(run)}>${label}</button>`;
  const tabOf = (page: string) => links.find(({ path }) => path === page);
  function tab({ label, path }: PageLink, isBeside = false): unknown {
    const address = previewAddress(working as WorkingState, path);
    if (!isPreview(address)) return nothing;
    return isBeside
      ? html`<a class="btn icon small" href=${address} target="_blank" rel="noopener" title=${label} aria-label=${label}>${icon('ext', 's')}</a>`
      : tabLink(address, label);
  }
  function control({ label, path }: PageLink): unknown {
    const state = working as WorkingState;
    if (path === NATIVE) {
      if (!components.pcapp?.checks.passed) return html`<span>PC-Paket wird noch geprüft</span>`;
      const address = `/review.php/native/download?id=${encodeURIComponent(state.id)}&digest=${state.digest}`;
      return [
        tabLink(address, 'PC-Vorschau herunterladen'),
        press('PC-Vorschauzugang erstellen', () => nativeAccess(page, state)),
      ];
    }
    if (path.startsWith(MOBILE)) {
      const file = path.slice(MOBILE.length);
      const beside = tabOf(file);
      return html`<span class="look">${press(label, () => mobile(page, state, file, label))}${beside ? tab(beside, true) : nothing}</span>`;
    }
    return tabOf(MOBILE + path) ? nothing : tab({ label, path });
  }
  return html`<div class="acts">${links.map(control)}</div>`;
}
