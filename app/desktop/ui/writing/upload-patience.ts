// A file that got no answer goes once more by itself. From then on, nobody is kept who would rather give it up.
//   const patience = uploadPatience(redraw, form.signal);
//   await uploadFile(file, options, patience)

export interface UploadPatience {
  /** Ends the attempts. */
  readonly signal: AbortSignal;
  /** Whether an attempt got no answer. */
  readonly waits: boolean;
  /** To be called once an attempt got no answer. */
  wait(): void;
  giveUp(): void;
  /** For the failure of the upload: whoever has given it up needn't hear of that. */
  forgive(error: unknown): void;
}

export function uploadPatience(redraw: () => void, viewEnd?: AbortSignal): UploadPatience {
  const ended = new AbortController();
  const signal = viewEnd ? AbortSignal.any([viewEnd, ended.signal]) : ended.signal;
  let waits = false;
  return {
    signal,
    get waits() {
      return waits;
    },
    wait() {
      waits = true;
      redraw();
    },
    giveUp: () => ended.abort(),
    forgive(error) {
      if (!signal.aborted) throw error;
    },
  };
}
