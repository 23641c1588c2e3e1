// Pictures and films for one's own profile. They stay private until they are saved there.

import { newId } from '../../../page/new-id.ts';
import type { MediaFile } from '../../../shared/layers/layer-contents.ts';
import { uploadOrCancel } from '../writing/drop-media.ts';
import type { UploadPatience } from '../writing/upload-patience.ts';

/** Asks the user for a file, and gives nothing when they choose none. */
export async function uploadForProfile(
  profileKind: 'avatar' | 'cover' | 'post',
  patience: UploadPatience,
): Promise<Pick<MediaFile, 'id' | 'mime'> | undefined> {
  const reply = await uploadOrCancel({ profileKind, requestId: newId() }, patience);
  return 'canceled' in reply ? undefined : { id: reply.file, mime: reply.mime };
}
