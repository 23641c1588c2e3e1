import { t } from '../../../page/texts.ts';
import type { PaneKind } from '../../../shared/workspace/workspace.ts';

/** The panes that can be chosen, in this order everywhere. */
export const OFFERED: readonly PaneKind[] = ['website', 'websites', 'layer', 'inbox'];

export const kindName = (kind: PaneKind): string =>
  ({
    website: t('Webseite'),
    websites: t('Webseiten-Chat'),
    layer: t('Second Layer'),
    inbox: t('Persönlich & Gruppen'),
  })[kind];

// Whole sentences: most languages bend the name, or give it an article.
export const minimizeName = (kind: PaneKind): string =>
  ({
    website: t('Webseite minimieren'),
    websites: t('Webseiten-Chat minimieren'),
    layer: t('Second Layer minimieren'),
    inbox: t('Persönlich & Gruppen minimieren'),
  })[kind];

export const closeName = (kind: PaneKind): string =>
  ({
    website: t('Webseite schließen'),
    websites: t('Webseiten-Chat schließen'),
    layer: t('Second Layer schließen'),
    inbox: t('Persönlich & Gruppen schließen'),
  })[kind];
