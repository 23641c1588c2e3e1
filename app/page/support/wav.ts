// What the recorder made, as the plainest sound file there is: one channel, 16 kHz, 16 bits, cut where the server's limit
// ends. In Base64, because it travels as JSON.

const RATE = 16_000;
const LONGEST = 30;
const HEAD = 44;

function wavOf(samples: Float32Array): Uint8Array {
  const bytes = new Uint8Array(HEAD + samples.length * 2);
  const view = new DataView(bytes.buffer);
  const text = (at: number, words: string) => bytes.set(new TextEncoder().encode(words), at);
  text(0, 'RIFF');
  view.setUint32(4, bytes.length - 8, true);
  text(8, 'WAVEfmt ');
  view.setUint32(16, 16, true);
  view.setUint16(20, 1, true);
  view.setUint16(22, 1, true);
  view.setUint32(24, RATE, true);
  view.setUint32(28, RATE * 2, true);
  view.setUint16(32, 2, true);
  view.setUint16(34, 16, true);
  text(36, 'data');
  view.setUint32(40, samples.length * 2, true);
  for (const [at, sample] of samples.entries()) {
    view.setInt16(HEAD + at * 2, Math.max(-1, Math.min(1, sample)) * 0x7fff, true);
  }
  return bytes;
}

function base64Of(bytes: Uint8Array): string {
  let text = '';
  for (let at = 0; at < bytes.length; at += 0x8000) text += String.fromCharCode(...bytes.subarray(at, at + 0x8000));
  return btoa(text);
}

export async function wavBase64(recording: Blob, problem: string): Promise<string> {
  try {
    // Decoding brings the sound to the context's own rate.
    const context = new OfflineAudioContext(1, 1, RATE);
    const sound = await context.decodeAudioData(await recording.arrayBuffer());
    const mixed = new Float32Array(Math.min(sound.length, RATE * LONGEST));
    for (let channel = 0; channel < sound.numberOfChannels; channel++) {
      const samples = sound.getChannelData(channel);
      for (let at = 0; at < mixed.length; at++) {
        mixed[at] = (mixed[at] ?? 0) + (samples[at] ?? 0) / sound.numberOfChannels;
      }
    }
    return base64Of(wavOf(mixed));
  } catch (cause) {
    throw new Error(problem, { cause });
  }
}
