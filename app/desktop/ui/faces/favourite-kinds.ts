import { t } from '../../../page/texts.ts';
import type { FavouriteKind } from '../../../shared/pages/account-favourites.ts';

export const favouriteKindWords = (kind: FavouriteKind): string =>
  ({ layer: t('Second Layer'), page: t('Unterseiten-Chat'), site: t('Gesamtchat') })[kind];
