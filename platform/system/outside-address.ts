const OPENED = ['https:', 'http:', 'mailto:', 'ms-settings:', 'codex:'];

/** The system would start programs just as readily: only addresses of these kinds reach it. */
export function outsideAddress(text: string): string {
  const url = URL.parse(text);
  if (!url || !OPENED.includes(url.protocol)) throw new Error('The system only opens web, mail and settings addresses');
  return url.href;
}
