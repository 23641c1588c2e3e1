// Sites where people share documents, files and meetings by a link that opens them for whoever has it. Such a link looks
// the same as any other address: only the site's name tells that it is a key.
import { withoutWww } from './hosts.ts';

const ALL = /^/;

/** The sites stand without "www."; "*." means any part of a site. The patterns find the paths that are keys. */
const KEYS: ReadonlyMap<string, RegExp> = new Map(
  (
    [
      // What somebody has published there has "/d/e/" in its address.
      ['docs.google.com', /^\/(?![a-z]+\/(?:u\/\d+\/)?d\/e\/)/],
      ['drive.google.com meet.google.com photos.google.com photos.app.goo.gl calendar.app.google', ALL],
      ['onedrive.live.com 1drv.ms *.sharepoint.com teams.microsoft.com teams.live.com', ALL],
      ['drive.proton.me paper.dropbox.com we.tl chat.whatsapp.com *.docusign.net', ALL],
      ['dropbox.com', /^\/(?:s|scl|sh|t|request)\//],
      ['wetransfer.com', /^\/downloads\//],
      ['onetimesecret.com', /^\/secret\//],
      ['canva.com figma.com', /^\/(?:file|design|board|slides|proto)\/\w{10}/],
      ['overleaf.com', /^\/(?:project|read)\/\w/],
      ['zoom.us *.zoom.us', /^\/(?:j|s|w|wc|my|rec)\/\w/],
      ['*.webex.com', /\/(?:meet|join)\/\w|\/j\.php/],
      ['meet.jit.si', /^\/\w/],
    ] as const
  ).flatMap(([sites, paths]) => sites.split(' ').map((site) => [site, paths] as const)),
);

/** Finds the decoded paths of a host that open something for whoever has them. */
export function sharedPaths(host: string): RegExp | undefined {
  const name = withoutWww(host);
  return KEYS.get(name) ?? KEYS.get(`*${name.slice(name.indexOf('.'))}`);
}
