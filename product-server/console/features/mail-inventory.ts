// From where mails go out, and why news of the newest version are or aren't mailed.
import { type MailInventory, RELEASE_MAIL, type ReleaseNews } from '../../../app/shared/console/features-actions.ts';
import { counted } from '../../../app/shared/console/formats.ts';
import type { Ground } from '../../endpoint.ts';
import { operatorIn } from '../../membership/operator.ts';
import { operatingOf } from '../../operating.ts';
import { seconds } from '../../seconds.ts';

const NOTE =
  'Tivora verschickt nur Codes und Hinweise zum Konto, Einladungen von Mitgliedern, Eingangsbestätigungen, und was jemand bestellt hat: Glückwünsche und Neuigkeiten.';
/** Anyone who switches the mails on again would wait for those about the present version. */
const NEVER_LATER = 'Erscheint eine Version, während der Versand pausiert ist, wird sie auch später nicht angekündigt.';

export function createMailInventory({ database, clock, settings, lastMail, search }: Ground) {
  const operating = operatingOf(settings);
  const findNewestRelease = database.prepare(
    'SELECT build, version, mailed FROM release_news ORDER BY published DESC LIMIT 1',
  );
  const findLastMailed = database.prepare('SELECT max(mailed) AS at FROM release_news');

  function reasonNow(hasNews: boolean): string {
    const { releaseMailEnabled, releaseMailAppEnabled } = operating.now().values;
    if (!releaseMailEnabled) return 'operator-paused';
    if (!hasNews) return 'publication-unconfirmed';
    return releaseMailAppEnabled ? 'app-change-published' : 'component-paused';
  }
  async function releaseNews(): Promise<ReleaseNews> {
    const [readers] = await search('SELECT count(*) AS count FROM people_release_mail');
    const { revision, values } = operating.now();
    const keys = Object.keys(RELEASE_MAIL) as (keyof typeof RELEASE_MAIL)[];
    const news = findNewestRelease.get();
    const reason = reasonNow(news !== undefined);
    const { at } = findLastMailed.get() ?? {};
    return {
      settings: Object.fromEntries(keys.map((key) => [key, values[key]])) as NonNullable<ReleaseNews['settings']>,
      revision,
      note: NEVER_LATER,
      eligibility: {
        allowed: reason === 'app-change-published',
        reason,
        at: seconds(clock.now()),
        // Only the app's own versions are announced.
        ...(news && {
          build: String(news.version),
          components: { pcapp: { changed: true }, webapp: { changed: false } },
        }),
      },
      ...(at ? { lastWorker: { at: seconds(at) } } : {}),
      applies: `Bestellt haben die Neuigkeiten: ${counted(Number(readers?.count), 'Mitglied', 'Mitglieder')}. Zur Web-App gibt es noch keine solchen Mails: Ihr Schalter ändert noch nichts.`,
      consent:
        'Jedes hat sie in seinem Profil selbst eingeschaltet und kann sie mit dem Link in jeder Mail abbestellen.',
    };
  }

  return async (isOwner: boolean): Promise<MailInventory> => {
    const newestMail = lastMail?.();
    const seller = operatorIn(settings)?.email;
    return {
      transport: 'Datei auf diesem Server',
      note: NOTE,
      addresses: [
        { address: 'mail.jsonl', purpose: 'Postausgang aller Mails', source: 'Ordner dieses Servers' },
        ...(seller
          ? [
              {
                address: seller,
                purpose: 'Anbieter auf Rechnungen und im Impressum',
                source: 'Abrechnungseinstellungen',
              },
            ]
          : []),
      ],
      services: [
        {
          label: 'Postausgang',
          status: newestMail && !newestMail.arrived ? 'Die Datei lässt sich nicht schreiben' : 'Bereit',
          at: newestMail ? seconds(newestMail.at) : 0,
        },
      ],
      ...(newestMail && {
        lastDelivery: { at: seconds(newestMail.at), state: newestMail.arrived ? 'Angenommen' : 'Nicht angenommen' },
      }),
      ...(isOwner && { releaseNews: await releaseNews() }),
    };
  };
}
