// Days and times in the words of the server, for people in Germany: it may stand anywhere, and its clock runs as there.
export const inBerlin = (options: Intl.DateTimeFormatOptions): Intl.DateTimeFormat =>
  new Intl.DateTimeFormat('de-DE', { timeZone: 'Europe/Berlin', ...options });

const hourOfDay = inBerlin({ hour: 'numeric', hourCycle: 'h23' });
export const hourInBerlin = (time: number): number => Number.parseInt(hourOfDay.format(time), 10);
