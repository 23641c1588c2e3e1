import type { PaneKind } from '../../../shared/workspace/workspace.ts';
import { t } from '../i18n/runtime.ts';

/** The panes that can be chosen, in this order everywhere. */
export const OFFERED: readonly PaneKind[] = ['websites', 'layer', 'inbox'];

export const kindName = (kind: PaneKind): string =>
  ({
    website: t('Webseite'),
    websites: t('Webseiten-Chat'),
    layer: t('Second Layer'),
    inbox: t('Persönlich & Gruppen'),
  })[kind];
