// What the server keeps for its operators: documents and logs to read, databases and backups to know of. Times are
// seconds since 1970, sizes are bytes.
import type { Traits } from '../action-traits.ts';
import { rightsIn } from './rights.ts';

export const LIBRARY_STEP = 50;
/** How many bytes of a long log are read, from its end. */
export const LOG_LENGTH = 128 * 1024;

export interface LibraryArea {
  readonly bytes: number;
  /** How many files the area has. */
  readonly count: number;
  readonly versions: readonly string[];
}

export interface LibraryItem {
  readonly id: string;
  readonly at: number;
  readonly name: string;
  /** The area that it belongs to. */
  readonly category: string;
  readonly bytes: number;
  readonly readable: boolean;
}

export interface LibraryActions {
  'admin-library': {
    /** `category` is one area, or "all". */
    in: { readonly search?: string; readonly category?: string; readonly offset: number };
    out: {
      readonly summary: Readonly<Record<string, LibraryArea>>;
      /** The newest items come first. */
      readonly items: readonly LibraryItem[];
      readonly more: boolean;
    };
  };
  'admin-document': {
    in: { readonly id: string };
    out: {
      readonly name: string;
      readonly mime: string;
      /** The document in Base64. */
      readonly content: string;
      /** The content is the end of a long log. */
      readonly tail: boolean;
    };
  };
}

const storage = rightsIn('storage');

export const LIBRARY_ACTIONS = {
  'admin-library': { ...storage('admin', 'Dokumente und Sicherungen auflisten'), again: true },
  'admin-document': { ...storage('admin', 'Dokumente und Protokolle lesen'), again: true },
} as const satisfies Traits<LibraryActions>;
