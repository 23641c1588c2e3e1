// Which addresses the website view takes.

/** The whole address, or nothing when no website can be there. */
export function sanitizeSiteURL(value: unknown): string | undefined {
  if (typeof value !== 'string' || value.length > 8192) return undefined;
  const text = value.trim();
  if (!text || /[\u0000-\u0020\u007f\\]/.test(text)) return undefined;
  const url = URL.parse(text);
  if (!url || !/^https?:$/.test(url.protocol) || !url.hostname || url.username || url.password) return undefined;
  return url.href;
}

/** A site that looks around on its reader's computer finds servers that trust everybody there. */
export function isThisMachine(address: string): boolean {
  const host = URL.parse(address)?.hostname.replace(/\.$/, '') ?? '';
  return /^(?:.+\.)?localhost$|^127\.|^0\.0\.0\.0$|^\[::1?\]$|^\[::ffff:(?:7f..:|0:0\])/.test(host);
}

/** What a page may load besides documents. */
export function allowedResource(address: string): boolean {
  if (address === 'about:blank' || /^(?:data|blob):/i.test(address)) return true;
  const url = URL.parse(address);
  return (
    url !== null && /^(?:https?|wss?):$/.test(url.protocol) && !url.username && !url.password && !isThisMachine(address)
  );
}
