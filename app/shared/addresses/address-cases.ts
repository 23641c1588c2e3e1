// Addresses with what every build must make of them: app, pages and extension come to the same result.

export interface AddressCase {
  readonly raw: string;
  readonly reason: string;
  /** The cleaned address, the site's public home, or nothing. */
  readonly url: string | null;
  /** The canonical address; the extension, which is stricter, gives one to public addresses only. */
  readonly page?: string | null;
}

const home = 'https://example.org/';
const times = (count: number, text: string): string =>
  count === 0 ? text : times(count - 1, encodeURIComponent(text));

export const ADDRESS_CASES: readonly AddressCase[] = [
  // Open to everybody
  {
    raw: 'http://WWW.Example.org/Path?q=1#top',
    reason: 'public',
    url: 'http://www.example.org/Path?q=1#top',
    page: 'https://example.org/Path',
  },
  {
    raw: 'http://www.example.org:8080/a',
    reason: 'public',
    url: 'http://www.example.org:8080/a',
    page: 'http://www.example.org:8080/a',
  },
  { raw: 'https://example.org:443/a', reason: 'public', url: 'https://example.org/a', page: 'https://example.org/a' },
  { raw: 'https://example.org./a', reason: 'public', url: 'https://example.org./a', page: 'https://example.org./a' },
  { raw: 'https://www.drucker./', reason: 'public', url: 'https://www.drucker./', page: null },
  { raw: 'https://www.drucker/', reason: 'public', url: 'https://www.drucker/', page: null },
  { raw: 'https://172.32.0.1/x', reason: 'public', url: 'https://172.32.0.1/x', page: 'https://172.32.0.1/x' },
  {
    raw: 'https://example.oauth.org/',
    reason: 'public',
    url: 'https://example.oauth.org/',
    page: 'https://example.oauth.org/',
  },
  {
    raw: 'https://höhenweg.example/ü',
    reason: 'public',
    url: 'https://xn--hhenweg-90a.example/%C3%BC',
    page: 'https://xn--hhenweg-90a.example/%C3%BC',
  },
  {
    raw: 'https://example.org/100%25-Wolle?q=50%25+Rabatt',
    reason: 'public',
    url: 'https://example.org/100%25-Wolle?q=50%25+Rabatt',
    page: 'https://example.org/100%25-Wolle',
  },
  // Chromium writes the first of these addresses, Firefox the second
  {
    raw: 'https://example.org/a%7Cb?c|d',
    reason: 'public',
    url: 'https://example.org/a%7Cb?c|d',
    page: 'https://example.org/a%7Cb',
  },
  {
    raw: 'https://example.org/a|b?c|d',
    reason: 'public',
    url: 'https://example.org/a|b?c|d',
    page: 'https://example.org/a%7Cb',
  },
  // These look like keys and invitations, and are none
  ...[
    'L12C5-L14C9',
    'cite_note-Schmidt2004S12f-3',
    'setOnClickListener2',
    'slide=id.g2f1a9c3d4_0_12',
    'Windows_10_Version_22H2',
    'Spiel_2B4vs3A1',
    '/playlist/37i9dQZF1DXcBWIGoYBM5M',
  ].map((part) => ({
    raw: `https://example.org/#${part}`,
    reason: 'public',
    url: `https://example.org/#${part}`,
    page: home,
  })),
  ...['invite/how-it-works-in-2026', 'reset/iPhone15ProMax', 'password-box/main/src/sha256Base64Test.ts'].map(
    (path) => ({
      raw: `https://example.org/${path}`,
      reason: 'public',
      url: `https://example.org/${path}`,
      page: `https://example.org/${path}`,
    }),
  ),
  {
    raw: 'https://example.org/liste?continuationToken=2',
    reason: 'public',
    url: 'https://example.org/liste?continuationToken=2',
    page: 'https://example.org/liste',
  },
  // Tracking goes; any other query stays byte for byte
  { raw: 'https://example.org/?utm_source=a&UTM_Medium=b&fbclid=c', reason: 'public', url: home, page: home },
  { raw: 'https://example.org/?a=%20b&gclid=1', reason: 'public', url: 'https://example.org/?a=+b', page: home },
  { raw: 'https://example.org/?a=%20b', reason: 'public', url: 'https://example.org/?a=%20b', page: home },
  // The passage that a search has marked goes as well, whatever it says
  {
    raw: 'https://example.org/a#top:~:text=Schreib%20an%20mira%40example.org',
    reason: 'public',
    url: 'https://example.org/a#top',
    page: 'https://example.org/a',
  },
  // Destinations inside the address
  { raw: 'https://example.org/?next=/about', reason: 'public', url: 'https://example.org/?next=/about', page: home },
  { raw: 'https://example.org/?q=/login', reason: 'public', url: 'https://example.org/?q=/login', page: home },
  { raw: 'https://example.org/?next=/login', reason: 'private-destination', url: home, page: null },
  { raw: 'https://example.org/?q=https://login.shop.example/', reason: 'private-destination', url: home, page: null },
  // Not an address, or none for the public
  { raw: 'https://example.org/a b', reason: 'invalid-url', url: null },
  { raw: 'https://example.org/#a\\b', reason: 'invalid-url', url: null },
  { raw: `https://example.org/${'a'.repeat(8173)}`, reason: 'invalid-url', url: null },
  { raw: 'https://example.org/100%', reason: 'invalid-url', url: null },
  { raw: 'https://example.org/%C3', reason: 'invalid-url', url: null },
  { raw: 'ftp://example.org/', reason: 'unsupported-url', url: null },
  { raw: 'https://mira@example.org/', reason: 'unsupported-url', url: null },
  { raw: 'http://localhost/', reason: 'non-public-host', url: null },
  ...[
    'printer.local',
    'fritz.box',
    'www.fritz.box',
    'nas.lan',
    'nas.home',
    'nas.home.arpa',
    'wiki.corp',
    'wiki.firma.intern',
    'www.intranet',
    'pc.localdomain',
    'abcdef.onion',
    'speedport.ip',
    'k3x9qf2lw8a1z7pd.myfritz.net',
    'nas.tail1a2b.ts.net',
    '192.0.0.8',
    '198.19.255.1',
    'mueller.synology.me',
    'f3a9.ngrok-free.app',
    `${'a.'.repeat(126)}de`,
  ].map((host) => ({ raw: `http://${host}/geheim`, reason: 'non-public-host', url: null })),
  { raw: 'https://myfritz.box/', reason: 'public', url: 'https://myfritz.box/', page: 'https://myfritz.box/' },
  { raw: 'http://198.20.0.1/', reason: 'public', url: 'http://198.20.0.1/', page: 'https://198.20.0.1/' },
  { raw: 'http://[::1]/', reason: 'non-public-host', url: null },
  { raw: 'http://0x7f.1/', reason: 'non-public-host', url: null },
  { raw: 'http://100.100.0.1/', reason: 'non-public-host', url: null },
  { raw: 'https://www../login', reason: 'non-public-host', url: null },
  // Private: only the site's home is left
  { raw: 'https://login.ionos.de/start', reason: 'sensitive-host', url: 'https://www.ionos.de/' },
  { raw: 'https://oauth.example.org/x', reason: 'sensitive-host', url: home },
  { raw: 'https://idp-eu.shop.co.uk/x', reason: 'sensitive-host', url: 'https://shop.co.uk/' },
  { raw: 'https://www.paypal.com/', reason: 'sensitive-host', url: 'https://paypal.com/', page: 'https://paypal.com/' },
  { raw: 'https://www.example.org/Login/', reason: 'private-path', url: home },
  { raw: 'https://example.org/#!/account', reason: 'private-path', url: home },
  { raw: 'https://example.org/%00', reason: 'encoded-private-data', url: home },
  { raw: 'https://example.org/?Access-Token=1', reason: 'private-parameter', url: home },
  { raw: 'https://example.org/?accessToken=1', reason: 'private-parameter', url: home },
  { raw: 'https://example.org/?refreshToken=1', reason: 'private-parameter', url: home },
  { raw: 'https://example.org/?access[token]=1', reason: 'private-parameter', url: home },
  { raw: 'https://example.org/?a_p_i_key=1', reason: 'private-parameter', url: home },
  { raw: 'https://example.org/#idToken=1', reason: 'private-parameter', url: home },
  { raw: 'https://example.org/#/done?token=1', reason: 'private-parameter', url: home },
  ...[
    'confirmation_token',
    'csrfmiddlewaretoken',
    'PHPSESSID',
    'ASP.NET_SessionId',
    'pwd',
    'new[passwort]',
    'X-Amz-Signature',
    'otp',
  ].map((key) => ({ raw: `https://example.org/?${key}=1`, reason: 'private-parameter', url: home })),
  ...[
    'invite/8fK2mQ7xLpZt',
    'reset/MQ/c1b2d3-4f5e6a7b8c9d0e1f',
    'registration/confirm-email/8fK2mQ7xLpZt',
    'schuhe;jsessionid=0001Ab',
  ].map((path) => ({
    raw: `https://example.org/${path}`,
    reason: 'private-path',
    url: home,
  })),
  ...[
    '8sJ3kQm7Tz2WvX5nRb9YcD',
    'room=Garten,K4t-9Zp_2xVq7LmB3wR8sA',
    '/send/f/7yzP0Yx6bI2p',
    '/2/pad/edit/7yzP0Yx6bI2p/',
    '/reset/8fK2mQ7xLpZt',
    '/setPassword/8fK2mQ7xLpZt',
    '/meeting/8fK2mQ7xLpZt',
  ].map((key) => ({
    raw: `https://example.org/?f3a9#${key}`,
    reason: 'private-identifier',
    url: home,
  })),
  ...['invite?c=8fK2mQ7xLpZt', 'newsletter-abmelden.php?u=9c1b2d3e4f5a6b7c', 's/8fK2mQ7xLpZtRw3'].map((path) => ({
    raw: `https://example.org/${path}`,
    reason: 'private-path',
    url: home,
  })),
  { raw: 'https://example.org/track?piececode=00340434161094012345', reason: 'private-parameter', url: home },
  // Links that open something for whoever has them: only their site tells
  ...[
    ['google.com', 'docs.google.com/document/d/1AbCdEfGhIjKlMnOpQrStUvWxYz012345/edit'],
    ['google.com', 'drive.google.com/file/d/1AbCdEfGhIjKlMnOpQrStUvWxYz012345/view'],
    ['sharepoint.com', 'firma-my.sharepoint.com/:w:/g/Gehalt.docx'],
    ['dropbox.com', 'www.dropbox.com/scl/fi/abcdefghijklmnop/Steuer.pdf?dl=0'],
    ['zoom.us', 'us02web.zoom.us/j/81234567890'],
  ].map(([site, page]) => ({ raw: `https://${page}`, reason: 'private-path', url: `https://${site}/` })),
  ...['docs.google.com/document/d/e/2PACX-1vQ8fK2mQ7xLpZt/pub', 'dropbox.com/business', 'zoom.us/pricing'].map(
    (page) => ({ raw: `https://${page}`, reason: 'public', url: `https://${page}`, page: `https://${page}` }),
  ),
  { raw: `https://example.org/?a=${times(3, 'mira@example.org')}`, reason: 'private-identifier', url: home },
  { raw: `https://example.org/?a=${times(4, 'mira@example.org')}`, reason: 'invalid-url', url: null },
  { raw: `https://example.org/${'0a'.repeat(16)}`, reason: 'private-identifier', url: home },
];
