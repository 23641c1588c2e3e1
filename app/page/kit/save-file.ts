/** How many milliseconds the file's address stays: it is needed until the download has begun. */
const RELEASED_AFTER = 1000;

/** Gives the reader a file: `saveFile('konten.csv', 'text/csv', [lines])`. Its name loses what no folder takes. */
export function saveFile(name: string, type: string, parts: BlobPart[]): void {
  const address = URL.createObjectURL(new Blob(parts, { type }));
  const link = document.createElement('a');
  link.href = address;
  link.download = name.replace(/[^A-Za-z0-9_.-]/g, '_');
  link.click();
  setTimeout(() => URL.revokeObjectURL(address), RELEASED_AFTER);
}
