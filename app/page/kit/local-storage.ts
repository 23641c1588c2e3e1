// Local storage: what a page remembers in this browser. Some browsers keep nothing: then it holds as long as the page.
export function readLocal(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

export function storeLocal(key: string, value: string): void {
  try {
    localStorage.setItem(key, value);
  } catch {
    // Nobody misses the value before the next page.
  }
}
