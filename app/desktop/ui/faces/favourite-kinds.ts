import type { FavouriteKind } from '../../../shared/pages/account-favourites.ts';
import { t } from '../i18n/runtime.ts';

export const favouriteKindWords = (kind: FavouriteKind): string =>
  ({ layer: t('Second Layer'), page: t('Unterseiten-Chat'), site: t('Gesamtchat') })[kind];
