// "Alles aktualisieren": the server reads every page anew, past its caches.
import { toTheSecond } from '../../../../shared/console/formats.ts';
import { isPage, PAGES } from '../../../../shared/console/pages.ts';
import type { PagesHealth } from './health.ts';
import type { Notice } from './notice.ts';
import type { Session } from './session.ts';
import type { Stage } from './stage.ts';

export interface RefreshParts {
  readonly session: Session;
  readonly stage: Stage;
  readonly pagesHealth: PagesHealth;
  readonly notice: Notice;
}

const labelOf = (page: string) => (isPage(page) ? PAGES[page].label : page);

/** Reads all pages anew, and gives the server's time of it, in seconds. */
export async function refreshAll({ session, stage, pagesHealth, notice }: RefreshParts): Promise<number> {
  notice.say('Alle Verwaltungsbereiche werden aktualisiert …');
  await session.look();
  const { errors, at } = await session.ask('admin-refresh-all', {});
  const failed = Object.keys(errors ?? {});
  for (const page of failed) {
    pagesHealth.record(page, { health: 'attention', checkedAt: at, message: 'Verwaltungsabruf nicht bestätigt' });
  }
  const editing = stage.isEditing();
  if (!editing) await stage.refresh();
  await pagesHealth.ask(true);
  notice.say(
    failed.length > 0
      ? `Aktualisiert · nicht erreichbar: ${failed.map(labelOf).join(', ')}`
      : `Alle verfügbaren Verwaltungsdaten neu abgerufen · ${toTheSecond(at)}${editing ? ' · offene Eingaben bleiben erhalten.' : ''}`,
  );
  return at;
}
