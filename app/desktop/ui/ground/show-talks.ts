// The way to all conversations, for views that don't know the window.
let show = (): void => {};

export function useTalks(shown: () => void): void {
  show = shown;
}

/** The list comes into view; a conversation that is open stays open. */
export const showTalks = (): void => show();
