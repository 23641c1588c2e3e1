// Asks by voice: records for half a minute at most, and gives the words to whoever shows the question. The microphone is
// let go on every way out, and a page that nobody sees any more throws the recording away.
//
//   idle ──▶ asking ──▶ recording ──▶ transcribing ──▶ idle
import { hush } from '../kit/one-sound.ts';
import { wavBase64 } from './wav.ts';

const FORMATS = ['audio/webm;codecs=opus', 'audio/webm', 'audio/mp4'];
const LONGEST = 30_000;
const MOST_BYTES = 4_194_304;
const BITS = 64_000;
const PART = 500;

export interface SpokenParts {
  /** Gives the words of a recording; a refusal fails, with a text for the user. */
  transcribe(audioWavBase64: string): Promise<string>;
  heard(words: string): void;
  /** Something has changed that the page draws. */
  changed(): void;
  /** Says how it goes: `transcribing`, a failure's text, or how long the recording has run. */
  say(text: string): void;
  texts(): { readonly problem: string; readonly transcribing: string };
  readonly signal: AbortSignal;
}

export interface SpokenQuestion {
  readonly step: 'idle' | 'asking' | 'recording' | 'transcribing';
  /** Begins a recording, or ends the one that runs. */
  press(): void;
}

export const canRecord = (): boolean =>
  typeof navigator.mediaDevices?.getUserMedia === 'function' &&
  typeof MediaRecorder === 'function' &&
  FORMATS.some((format) => MediaRecorder.isTypeSupported(format));

export function createSpokenQuestion(parts: SpokenParts): SpokenQuestion {
  const { signal, say, texts } = parts;
  let step: SpokenQuestion['step'] = 'idle';
  let end: ((keep: boolean) => void) | undefined;
  const go = (next: typeof step) => {
    step = next;
    if (!signal.aborted) parts.changed();
  };

  /** Records, and gives the recording; nothing when it was thrown away. */
  async function record(stream: MediaStream): Promise<Blob | undefined> {
    const type = FORMATS.find((format) => MediaRecorder.isTypeSupported(format));
    if (!type) throw new Error('No format');
    const recorder = new MediaRecorder(stream, { mimeType: type, audioBitsPerSecond: BITS });
    const chunks: Blob[] = [];
    const { promise, resolve, reject } = Promise.withResolvers<Blob | undefined>();
    let keepsRecording = true;
    end = (keep) => {
      keepsRecording &&= keep;
      if (recorder.state !== 'inactive') recorder.stop();
    };
    recorder.addEventListener('dataavailable', ({ data }) => {
      chunks.push(data);
      if (chunks.reduce((sum, { size }) => sum + size, 0) <= MOST_BYTES) return;
      reject(new Error('Too much'));
      end?.(false);
    });
    recorder.addEventListener('error', () => reject(new Error('Interrupted')));
    recorder.addEventListener('stop', () => resolve(keepsRecording ? new Blob(chunks, { type }) : undefined));
    recorder.start(PART);
    const startTime = performance.now();
    const tell = () => say(`● ${Math.min(30, Math.floor((performance.now() - startTime) / 1000))} / 30 s`);
    tell();
    const clock = setInterval(tell, PART);
    const limit = setTimeout(() => end?.(true), LONGEST);
    go('recording');
    return promise.finally(() => {
      clearInterval(clock);
      clearTimeout(limit);
      end?.(false);
      end = undefined;
    });
  }

  async function ask(): Promise<void> {
    const { problem, transcribing } = texts();
    // The microphone would record it.
    hush();
    go('asking');
    try {
      const stream = await navigator.mediaDevices.getUserMedia({ audio: true }).catch((cause) => {
        throw new Error(problem, { cause });
      });
      let recording: Blob | undefined;
      try {
        if (!signal.aborted && !document.hidden) recording = await record(stream);
      } catch (cause) {
        throw new Error(problem, { cause });
      } finally {
        for (const track of stream.getTracks()) track.stop();
      }
      if (signal.aborted) return;
      say('');
      if (!recording) return;
      say(transcribing);
      go('transcribing');
      const sound = await wavBase64(recording, problem);
      if (signal.aborted) return;
      const words = await parts.transcribe(sound);
      if (!signal.aborted) parts.heard(words);
    } catch (error) {
      if (!signal.aborted) say((error as Error).message || problem);
    } finally {
      go('idle');
    }
  }

  document.addEventListener('visibilitychange', () => document.hidden && end?.(false), { signal });
  signal.addEventListener('abort', () => end?.(false));
  return {
    get step() {
      return step;
    },
    press() {
      if (step === 'recording') end?.(true);
      else if (step === 'idle') void ask();
    },
  };
}
