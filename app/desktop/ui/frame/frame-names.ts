import { t } from '../../../page/texts.ts';
import type { Pane } from '../../../shared/workspace/frame-layout.ts';

export const paneName = (pane: Pane): string =>
  ({
    left: t('Webseiten & Browser'),
    right: t('Persönlich & Gruppen'),
    top: t('Tabs & Aktionen'),
    bottom: t('Community & Statistik'),
  })[pane];
