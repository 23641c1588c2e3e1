// Nobody speaks for the service itself, whatever they call themselves.

const OURS = 'tivora';

/** Accents, and whatever stands between the letters, change nothing for who reads the name. */
export const hasOurName = (name: string): boolean =>
  name
    .normalize('NFKD')
    .replace(/[^\p{L}\p{N}]/gu, '')
    .toLowerCase()
    .includes(OURS);
