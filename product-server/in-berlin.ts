// Days and times in the words of the server, for people in Germany: it may stand anywhere, and its clock runs as there.
export const inBerlin = (options: Intl.DateTimeFormatOptions): Intl.DateTimeFormat =>
  new Intl.DateTimeFormat('de-DE', { timeZone: 'Europe/Berlin', ...options });
