/** What a chat server keeps of a name or a message: no control characters, no white space around it. */
export function cleanText(value: unknown, limit: number): string {
  if (typeof value !== 'string') return '';
  return value
    .replace(/[\u0000-\u001f\u007f]/g, '')
    .trim()
    .slice(0, limit);
}
