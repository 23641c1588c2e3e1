// Pictures and films for one's own profile. They stay private until they are saved there.

import { newId } from '../../../page/new-id.ts';
import { t } from '../../../page/texts.ts';
import type { MediaFile } from '../../../shared/layers/layer-contents.ts';
import { UserError } from '../../../shared/user-error.ts';
import { request } from '../ground/bridge.ts';

/** Asks the user for a file, and gives nothing when they choose none. */
export async function uploadForProfile(
  profileKind: 'avatar' | 'cover' | 'post',
): Promise<Pick<MediaFile, 'id' | 'mime'> | undefined> {
  const reply = await request('upload', { profileKind, requestId: newId() });
  if (!reply.ok) throw UserError.of(reply.error || t('Upload fehlgeschlagen.'));
  return 'canceled' in reply ? undefined : { id: reply.file, mime: reply.mime };
}
