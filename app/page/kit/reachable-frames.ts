/** The frames of this page whose content is ours to see: those of other origins can't be reached. */
export function reachableFrames(): (Window & typeof globalThis)[] {
  return [...document.querySelectorAll('iframe')].flatMap(({ contentWindow }) => {
    try {
      return contentWindow?.document ? [contentWindow as Window & typeof globalThis] : [];
    } catch {
      return [];
    }
  });
}
