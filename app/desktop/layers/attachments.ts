// Saves a file of a conversation to where the user wants it: one at a time.
import { HttpError, type HttpStream, succeeded, type Transfer } from '../../../platform/network/client.ts';
import type { ShellWindow } from '../../../platform/shell/shell.ts';
import { fieldsOf } from '../../shared/is-record.ts';
import { isServerId } from '../../shared/server-ids.ts';
import { UserError } from '../../shared/user-error.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import { answer, type HandlersOf, unchecked } from '../windows/handlers.ts';
import { type Asker, askerOf, toldOfTalks, unreachable } from './ask-server.ts';
import { attachmentName, endingOf } from './attachment-name.ts';
import { readFile } from './stored-files.ts';

export interface AttachmentParts {
  readonly config: AppSettings;
  readonly transfer: Transfer;
  mainWindow(): ShellWindow | undefined;
}

export function createAttachments(parts: AttachmentParts): HandlersOf<'save-attachment'> {
  const { config, transfer } = parts;
  let running = false;

  async function open(asker: Asker, id: string): Promise<HttpStream> {
    const stream = await readFile(transfer, asker, id, { needsAccount: true }).catch((error) => {
      throw toldOfTalks(unreachable(error));
    });
    if (succeeded(stream)) return stream;
    stream.cancel();
    throw new UserError('Dieser Anhang ist nicht verfügbar. Bitte deine Mitgliedschaft prüfen.');
  }

  async function save(id: string, name: unknown) {
    const asker = askerOf(config);
    // Only the file's type is read for now: the user may look for a place for minutes, and no server waits that long.
    let stream = await open(asker, id);
    stream.cancel();
    const type = stream.headers['content-type'] ?? '';
    const ending = endingOf(type);
    if (!ending) throw new UserError('Dieser Dateityp wird nicht unterstützt.');

    /** Fails at the end if the account has changed, because only a file that came whole is kept. */
    async function* content(): AsyncGenerator<Uint8Array> {
      stream = await open(asker, id);
      try {
        yield* stream.parts;
      } catch (error) {
        const tooBig = error instanceof HttpError && error.problem === 'too-big';
        throw tooBig ? new UserError('Der Anhang ist zu groß.', { cause: error }) : toldOfTalks(unreachable(error));
      }
      if (config.accountToken !== asker.accountToken) throw new UserError('Die Anmeldung wurde geändert.');
    }
    try {
      const path = await parts.mainWindow()?.saveFile({ name: attachmentName(name, ending), type, parts: content() });
      return path === undefined ? { ok: true as const, canceled: true as const } : { ok: true as const };
    } catch (error) {
      if (error instanceof UserError) throw error;
      throw new UserError('Der Anhang konnte nicht gespeichert werden. Bitte prüfen, ob dort noch Platz ist.', {
        cause: error,
      });
    } finally {
      stream.cancel();
    }
  }

  return {
    'save-attachment': unchecked((value) =>
      answer(async () => {
        if (running) throw new UserError('Bitte den laufenden Download abwarten.');
        const { id, name } = fieldsOf(value);
        if (!isServerId(id)) throw new UserError('Ungültiger Anhang.');
        running = true;
        return save(id, name).finally(() => {
          running = false;
        });
      }),
    ),
  };
}
