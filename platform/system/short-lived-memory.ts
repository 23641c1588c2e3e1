import { setFlagsFromString } from 'node:v8';

/**
 * After some hours, Node would keep 100 MB for what lives only for a moment. Its own option for that counts only at the
 * start of the process, which is in other hands where the app is installed: so what Node begins with just doesn't grow.
 */
export const keepShortLivedMemorySmall = (): void => setFlagsFromString('--semi-space-growth-factor=1');
