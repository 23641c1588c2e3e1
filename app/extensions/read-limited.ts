/** The text of an answer. It fails for one with more bytes, before all of them are there, and for one that is no text. */
export async function readLimited({ body }: Response, most: number): Promise<string> {
  const reader = body?.getReader();
  const decoder = new TextDecoder('utf-8', { fatal: true });
  let text = '';
  let length = 0;
  try {
    for (;;) {
      const { done, value } = (await reader?.read()) ?? { done: true };
      if (done) return text + decoder.decode();
      length += value.length;
      if (length > most) throw new Error('Response too large');
      text += decoder.decode(value, { stream: true });
    }
  } finally {
    void reader?.cancel().catch(() => undefined);
  }
}
