// How long a recording lasts, as our pages make them: one channel, 16 kHz, 16 bits. Recordings are paid for by the
// second, so a file of any other form isn't taken at its word.
const HEAD = Buffer.from('RIFF----WAVEfmt \x10\0\0\0\x01\0\x01\0\x80>\0\0\0}\0\0\x02\0\x10\0data', 'latin1');
/** The bytes where the recording's own length stands. */
const LENGTH = { from: 4, to: 8 } as const;
const SOUND = 44;
const BYTES_A_SECOND = 32_000;

export function secondsOfWav(recording: Uint8Array): number | undefined {
  const given = Buffer.from(recording.subarray(0, HEAD.length));
  HEAD.copy(given, LENGTH.from, LENGTH.from, LENGTH.to);
  if (!given.equals(HEAD) || recording.length <= SOUND) return undefined;
  return Math.ceil((recording.length - SOUND) / BYTES_A_SECOND);
}
