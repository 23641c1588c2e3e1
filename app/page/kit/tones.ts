// The five tones. No sound files: each is two or three sine notes, softly struck.
import type { Tone } from '../../shared/chat/chat-sounds.ts';

export const TONES = {
  klar: [
    [880, 0, 0.16],
    [1174, 0.13, 0.24],
  ],
  sanft: [
    [523, 0, 0.35],
    [659, 0.15, 0.4],
  ],
  perle: [
    [1318, 0, 0.12],
    [988, 0.14, 0.15],
    [1318, 0.3, 0.24],
  ],
  impuls: [
    [740, 0, 0.12],
    [740, 0.18, 0.18],
  ],
  welle: [
    [440, 0, 0.25],
    [554, 0.15, 0.25],
    [659, 0.3, 0.4],
  ],
} as const satisfies Readonly<Record<Tone, readonly (readonly [hertz: number, start: number, length: number])[]>>;

const LOUD = 0.12;
const SILENT = 0.001;
const RISE = 0.015;
const REST = 0.02;

/** Gives the notes, each of which leaves nothing behind when it has ended. */
export function playTone(context: BaseAudioContext, tone: Tone): OscillatorNode[] {
  return TONES[tone].map(([hertz, after, length]) => {
    const note = context.createOscillator();
    const volume = context.createGain();
    const start = context.currentTime + after;
    note.frequency.value = hertz;
    volume.gain.setValueAtTime(0, start);
    volume.gain.linearRampToValueAtTime(LOUD, start + RISE);
    volume.gain.exponentialRampToValueAtTime(SILENT, start + length);
    note.connect(volume).connect(context.destination);
    note.start(start);
    note.stop(start + length + REST);
    note.addEventListener('ended', () => {
      note.disconnect();
      volume.disconnect();
    });
    return note;
  });
}
