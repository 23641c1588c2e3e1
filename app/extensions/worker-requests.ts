// What the extension's own pages ask of its worker. The answer is `ok`, or a failure with its reason.
export type WorkerRequest =
  /** Somebody looks at the popup: no delay counts any more, and storage has to tell the truth. */
  | { readonly type: 'wake' }
  /** The pairing code is a new one. */
  | { readonly type: 'pair' }
  /** Only pages can tell Brave from Chrome. */
  | { readonly type: 'brave' }
  | { readonly type: 'visibility'; readonly tabId: number; readonly visible: boolean };
