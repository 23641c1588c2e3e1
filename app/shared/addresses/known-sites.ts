// What addresses mean on sites that nearly everybody uses. Their words and ids look the same as anywhere else: only the
// site's name tells that a page is somebody's own, or that it is there for all.
import { withoutWww } from './hosts.ts';

type Places = ReadonlyMap<string, RegExp>;

/** By their names without "www."; "*." stands for any part of a site, and ".com" for all countries of a shop or search. */
const placesOf = (...rows: readonly (readonly [sites: string, paths: RegExp])[]): Places =>
  new Map(rows.flatMap(([sites, paths]) => sites.split(' ').map((site) => [site, paths] as const)));

const COUNTRY = /(?<=^|\.)(amazon|ebay|google|yandex)\.(?:com?\.)?[a-z]{2,3}$/;

const ANY = /^/;
/** Results of a search, with what somebody looks for. */
const SEARCH = /\/(?:search|results|s)(?:\/[^/?]*)?\?|[?&]q=/;

/** Documents, meetings and conversations, which open for whoever has the link, and what somebody looks for or buys. */
const PERSONAL = placesOf(
  ['calendar.google.com chat.google.com contacts.google.com drive.google.com keep.google.com meet.google.com', ANY],
  ['messages.google.com myactivity.google.com photos.google.com photos.app.goo.gl calendar.app.google', ANY],
  ['onedrive.live.com 1drv.ms *.sharepoint.com teams.microsoft.com teams.live.com *.atlassian.net', ANY],
  ['drive.proton.me paper.dropbox.com we.tl', ANY],
  ['app.element.io app.slack.com chat.whatsapp.com web.whatsapp.com web.telegram.org', ANY],
  ['my.1password.com vault.bitwarden.com', ANY],
  ['app.asana.com app.hubspot.com portal.azure.com console.aws.amazon.com *.console.aws.amazon.com', ANY],
  ['*.docusign.net *.lightning.force.com *.my.salesforce.com', ANY],
  // What somebody published there has "/d/e/" in its address.
  ['docs.google.com', /^\/(?![a-z]+\/(?:u\/\d+\/)?d\/e\/)/],
  ['dropbox.com', /^\/(?:s|scl|sh|t|home|preview|request)(?:\/|$)/],
  ['wetransfer.com', /^\/downloads\//],
  ['onetimesecret.com', /^\/secret\//],
  ['doodle.com', /^\/(?:meeting|poll)\/\w/],
  ['*.list-manage.com', /^\/(?:profile|track|unsubscribe)/],
  ['*.zendesk.com', /^\/agent\//],
  ['elster.de', /^\/eportal\/mein/],
  ['canva.com figma.com', /^\/(?:file|design|board|slides|proto)\/\w{10}/],
  ['overleaf.com', /^\/(?:project|read)\/\w/],
  ['trello.com', /^\/[bc]\/\w/],
  ['zoom.us *.zoom.us', /^\/(?:j|s|w|wc|my|rec)\/\w/],
  ['*.webex.com', /\/(?:meet|join)\/\w|\/j\.php/],
  ['meet.jit.si', /^\/\w/],
  ['discord.com', /^\/channels\//],
  ['*.slack.com', /^\/(?:archives|client|files|join)\//],
  ['instagram.com', /^\/direct\//],
  ['messenger.com', /^\/(?:e2ee\/)?t\//],
  ['reddit.com', /^\/chat(?:\/|$)/],
  ['t.me', /^\/(?:\s|joinchat\/)/],
  ['google.com', new RegExp(`${SEARCH.source}|^/maps/(?:dir|search)/`)],
  ['bing.com duckduckgo.com ecosia.org kagi.com qwant.com search.brave.com startpage.com yandex.com', SEARCH],
  ['search.yahoo.com *.search.yahoo.com youtube.com', SEARCH],
  ['perplexity.ai', /^\/search\/\w/],
  [
    'amazon.com',
    new RegExp(`${SEARCH.source}|^/(?:gp/(?:css|your-account|cart|history)|hz/wishlist|your-orders)(?:/|$)`),
  ],
  ['ebay.com', /^\/(?:my[es]|sch)\//],
);

/** Articles, products and files, whatever words or ids stand in their names. */
const PUBLIC = placesOf(
  [
    '*.wikipedia.org *.wiktionary.org *.wikibooks.org *.wikiquote.org *.wikisource.org *.wikivoyage.org',
    /^\/wiki\/[^:]+$/,
  ],
  ['spiegel.de', /-a-[\da-f-]{36}$/],
  ['focus.de', /_[\da-f-]{36}\.html$/],
  ['ft.com', /^\/content\/[\da-f-]{36}$/],
  ['apnews.com', /^\/article\/[^/]+$/],
  ['bbc.com bbc.co.uk cnn.com edition.cnn.com nytimes.com theguardian.com washingtonpost.com', /\/health(?:\/|$)/],
  ['duden.de', /^\/rechtschreibung\//],
  ['linguee.de', /\/uebersetzung\//],
  ['merriam-webster.com', /^\/dictionary\//],
  ['*.fandom.com', /\/wiki\/[^:]+$/],
  ['holidaycheck.de', /^\/hi\//],
  ['autoscout24.de', /^\/angebote\/[^/]+$/],
  ['transfermarkt.com transfermarkt.de', /^\/[^/]+\/profil\/[^/]+\/\d+$/],
  ['store.steampowered.com steamcommunity.com', /^\/app\/\d+(?:\/|$)/],
  ['apps.apple.com', /^(?:\/[a-z]{2})?\/app\//],
  ['bsky.app', /^\/profile\/[^/]+/],
  ['github.com', /^(?:\/[^/]+){2}\/(?:blame|blob|commits?|tree|wiki)\/|^\/topics\//],
  ['gitlab.com', /\/-\/(?:blame|blob|commits?|tree)\//],
  ['stackoverflow.com', /^\/(?:questions\/tagged|tags|users\/\d+)\//],
  ['developer.android.com docs.github.com dict.leo.org', ANY],
  ['developer.mozilla.org firebase.google.com laravel.com nextjs.org supabase.com', /\/docs\//],
  ['learn.microsoft.com', /^\/[a-z-]+\/(?!users\/)/],
  ['support.google.com', /\/answer\/\d+$/],
);

function find(places: Places, host: string): RegExp | undefined {
  const name = withoutWww(host).replace(COUNTRY, '$1.com');
  let found = places.get(name);
  for (let dot = name.indexOf('.'); !found && dot >= 0; dot = name.indexOf('.', dot + 1)) {
    found = places.get(`*${name.slice(dot)}`);
  }
  return found;
}

export interface KnownPlaces {
  /** Finds decoded paths, with their query, that are private. */
  readonly personal: RegExp | undefined;
  /** Finds decoded paths that are public. */
  readonly open: RegExp | undefined;
}

/** People send each other links to documents and meetings: in public they have no place, but whoever got one opens it. */
export const isHandedOn = (url: URL): boolean => find(PERSONAL, url.hostname)?.test(url.pathname + url.search) === true;

export const knownPlaces = (host: string): KnownPlaces => ({
  personal: find(PERSONAL, host),
  open: find(PUBLIC, host),
});
