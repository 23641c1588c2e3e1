const SOON = 20;

/** A page that is closed or loaded anew at once would never hear the answer to what it asked for. */
export const afterAnswer = (run: () => void): void => void setTimeout(run, SOON);
