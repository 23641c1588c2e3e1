// The files that people uploaded. They lie beside the database, which knows what each belongs to.
import { renameSync } from 'node:fs';
import { type FileHandle, mkdir, open, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { Ground } from '../endpoint.ts';
import { newId } from '../new-id.ts';

export type ProfileKind = 'avatar' | 'cover' | 'post';

export interface StoredFile {
  readonly id: string;
  readonly owner: string;
  /** The post that the file is meant for. */
  readonly draft: string | null;
  /** The item that the file was published with. */
  readonly content: string | null;
  /** The conversation to which the file may be sent, and the message that it came with. */
  readonly conversation: string | null;
  readonly message: string | null;
  /** What of a profile the file is for, whether the profile shows it, and the post that it stands in. */
  readonly profileKind: ProfileKind | null;
  readonly shown: number;
  readonly post: string | null;
  readonly mime: string;
  readonly name: string;
  readonly size: number;
  readonly width: number | null;
  readonly height: number | null;
}

export interface NewFile extends Omit<StoredFile, 'conversation' | 'message' | 'profileKind' | 'shown' | 'post'> {
  readonly profileKind?: ProfileKind | null;
  readonly conversation?: string | null;
  /** Uploads that come twice are known by their request. */
  readonly request: string | null;
}

export interface Files {
  /** Stores a file. What `write` puts there is gone again, whatever happens, unless it was added by then. */
  store<Result>(write: (id: string, file: FileHandle) => Promise<Result>): Promise<Result>;
  add(file: NewFile): void;
  /**
   * Puts other bytes in the file's place, as many as before: all of them, or none where it `mayGo` no longer. Tells
   * whether it did.
   */
  replace(
    id: string,
    change: (parts: AsyncIterable<Buffer>) => AsyncIterable<Uint8Array>,
    mayGo: () => boolean,
  ): Promise<boolean>;
  find(id: string): StoredFile | undefined;
  requested(owner: string, request: string): StoredFile | undefined;
  open(id: string): Promise<FileHandle>;
  /** The file goes out with this message. */
  send(id: string, message: string): void;
  /** The profile of the file's owner shows it, in this post or above them all. */
  show(id: string, post: string | null): void;
  /** Tells whether the file was still there. Its bytes go when somebody cleans up. */
  remove(id: string): boolean;
  /** Forgets what nobody published in time, and clears the disk of all that belongs to nothing. */
  cleanUp(): Promise<void>;
  /** Until `release`, nothing is cleared from the disk. */
  hold(): { release(): void };
}

const UNPUBLISHED = 7 * 86_400_000;

export function openFiles({ database, clock, folder }: Pick<Ground, 'database' | 'clock' | 'folder'>): Files {
  const place = join(folder, 'files');
  const insert = database.prepare(
    `INSERT INTO layer_files (id, owner, request, draft, content, conversation, profileKind, mime, name, size, width, height, created)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  );
  const byId = database.prepare('SELECT * FROM layer_files WHERE id = ?');
  const byRequest = database.prepare('SELECT * FROM layer_files WHERE owner = ? AND request = ?');
  const send = database.prepare('UPDATE layer_files SET message = ? WHERE id = ?');
  const show = database.prepare('UPDATE layer_files SET post = ?, shown = 1 WHERE id = ?');
  const remove = database.prepare('DELETE FROM layer_files WHERE id = ?');
  const forget = database.prepare(
    'DELETE FROM layer_files WHERE content IS NULL AND message IS NULL AND shown = 0 AND created < ?',
  );
  const begin = database.prepare('INSERT INTO layer_stray_files VALUES (?)');
  const strays = database.prepare('SELECT id FROM layer_stray_files');
  const isStray = database.prepare('SELECT 1 FROM layer_stray_files WHERE id = ?');
  const cleared = database.prepare('DELETE FROM layer_stray_files WHERE id = ?');
  const writing = new Set<string>();
  let holders = 0;
  const pathOf = (id: string) => join(place, id);

  async function clear(id: string): Promise<void> {
    await rm(pathOf(id), { force: true });
    // Uploads break off when the server ends. The next start finds nothing left to do.
    if (database.isOpen) cleared.run(id);
  }
  async function cleanUp(): Promise<void> {
    forget.run(clock.now() - UNPUBLISHED);
    for (const id of strays.all().map((row) => String(row.id))) {
      if (holders > 0 || !database.isOpen) return;
      // The file belonged to nothing when the list was made: meanwhile an upload may have come through, and belongs to
      // somebody.
      if (!writing.has(id) && isStray.get(id)) await clear(id);
    }
  }
  const files: Files = {
    cleanUp,
    async store(write) {
      // The folder isn't made before there is an upload: on a full disk the server would not even start.
      await mkdir(place, { recursive: true, mode: 0o700 });
      const id = newId();
      begin.run(id);
      writing.add(id);
      try {
        const file = await open(pathOf(id), 'wx+', 0o600);
        try {
          return await write(id, file);
        } finally {
          await file.close();
        }
      } finally {
        if (writing.delete(id)) await clear(id);
      }
    },
    add(file) {
      const { id, owner, request, draft, content, conversation = null, profileKind = null } = file;
      const { mime, name, size, width, height } = file;
      const place = [request, draft, content, conversation, profileKind];
      insert.run(id, owner, ...place, mime, name, size, width, height, clock.now());
      writing.delete(id);
    },
    replace: (id, change, mayGo) =>
      files.store(async (copy, file) => {
        const old = await open(pathOf(id));
        for await (const part of change(old.createReadStream())) await file.appendFile(part);
        await file.sync();
        // Nothing may come in between: the file of somebody who deletes it now would be back.
        const goes = mayGo();
        if (goes) renameSync(pathOf(copy), pathOf(id));
        return goes;
      }),
    find: (id) => byId.get(id) as unknown as StoredFile | undefined,
    requested: (owner, request) => byRequest.get(owner, request) as unknown as StoredFile | undefined,
    open: (id) => open(pathOf(id)),
    send: (id, message) => void send.run(message, id),
    show: (id, post) => void show.run(post, id),
    remove: (id) => remove.run(id).changes > 0,
    hold() {
      holders++;
      return {
        release() {
          holders--;
          if (database.isOpen) cleanUp().catch(console.error);
        },
      };
    },
  };
  return files;
}
