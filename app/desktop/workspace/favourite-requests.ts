import { isRecord } from '../../shared/is-record.ts';
import { UserError } from '../../shared/user-error.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import type { ChangeSettings } from '../settings/save-settings.ts';
import { answer, type HandlersOf, unchecked } from '../windows/handlers.ts';

const ID_LENGTH = 128;

export const createFavouriteRequests = (parts: {
  readonly config: AppSettings;
  readonly change: ChangeSettings;
  push(): void;
}): HandlersOf<'remove-favourite'> => ({
  'remove-favourite': unchecked((value) =>
    answer(() => {
      const id = isRecord(value) ? value.id : value;
      if (typeof id !== 'string' || !id || id.length > ID_LENGTH) throw new UserError('Ungültiger Favorit.');
      const { workspaceFavorites } = parts.config;
      parts.change({ workspaceFavorites: workspaceFavorites.filter((favourite) => favourite.id !== id) });
      parts.push();
      return { ok: true };
    }),
  ),
});
