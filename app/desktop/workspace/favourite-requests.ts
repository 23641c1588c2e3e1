import { isRecord } from '../../shared/is-record.ts';
import { UserError } from '../../shared/user-error.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import { answer, type HandlersOf } from '../windows/handlers.ts';

const ID_LENGTH = 128;

export const createFavouriteRequests = (parts: {
  readonly config: AppSettings;
  save(): void;
  push(): void;
}): HandlersOf<'remove-favourite'> => ({
  'remove-favourite': {
    check: (value) => (isRecord(value) ? value.id : value) as never,
    run: (id) =>
      answer(() => {
        if (typeof id !== 'string' || !id || id.length > ID_LENGTH) throw new UserError('Ungültiger Favorit.');
        const { config } = parts;
        config.workspaceFavorites = config.workspaceFavorites.filter((favourite) => favourite.id !== id);
        parts.save();
        parts.push();
        return { ok: true };
      }),
  },
});
