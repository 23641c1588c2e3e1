// What windows ask for to store a file with the Second Layer, or to save one that is stored there.

/** A file that was dropped on the page, or recorded there. The bridge carries its bytes in pieces. */
export interface DroppedFile {
  /** Up to 180 characters. Its ending has to be a known one. */
  readonly name: string;
  readonly type?: string;
  /** 1 byte to 25 MB. */
  readonly bytes: Uint8Array;
}

interface UploadText {
  /** 32 hexadecimal digits: sent again with the same ones, an upload is stored once. */
  readonly requestId?: string;
  /** The title of a gallery item; else the file's name, up to 180 characters. */
  readonly title?: string;
  readonly body?: string;
  readonly kind?: string;
  /** Without it, the user chooses a file. */
  readonly dropFile?: DroppedFile;
  /** The same upload once more, because it got no answer: the file that was chosen for it is still meant. */
  readonly again?: true;
  /** Only asks the user for the file. With the same `requestId`, `again` then sends it. */
  readonly choose?: true;
}

/** What a file is for shows in the fields that are there. */
export type UploadRequest = UploadText &
  (
    | {
        readonly layer: string;
        /**
         * The post that the file is meant for: it stays private until that is published. Without a draft, it becomes a
         * gallery item.
         */
        readonly draftId?: string;
      }
    | { readonly conversation: string }
    | { readonly profileKind: 'avatar' | 'cover' | 'post' }
  );

export interface VoiceRequest {
  readonly conversation: string;
  /** Stays the same for each attempt: the server stores the recording once. */
  readonly requestId: string;
  /** A WebM recording, up to 8 MB. */
  readonly bytes: Uint8Array;
}

export interface AttachmentRequest {
  readonly id: string;
  /** The name that the dialog offers. */
  readonly name?: string;
}

/** The file that was chosen, and isn't on its way yet. */
export interface Chosen {
  readonly chosen: string;
}

/** The user closed the dialog without choosing. */
export interface Canceled {
  readonly canceled: true;
}
