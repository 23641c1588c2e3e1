// Plays a tone when the main process says that one is due, if the user still wants to hear it by then.

import type { AppState } from '../../shared/app-state.ts';
import { isTone } from '../../shared/chat/chat-sounds.ts';
import { UserError } from '../../shared/user-error.ts';
import { t } from '../texts.ts';
import { playTone, TONES } from './tones.ts';

const PAUSE = 900;
const TIMEOUT = 2500;

export interface SoundOutput {
  createContext(): AudioContext;
  now(): number;
}

export interface Sounds {
  readonly choices: readonly string[];
  /** False when it was skipped; fails when the audio output doesn't start. */
  play(tone: string, preview?: boolean, kind?: string): Promise<boolean>;
  update(state: AppState): void;
}

const output: SoundOutput = { createContext: () => new AudioContext(), now: () => performance.now() };

/** "message" is a message of one person. */
const settingOf = ({ config }: AppState, kind: string) =>
  config.chatSounds?.[(kind === 'message' ? 'private' : kind) as keyof typeof config.chatSounds];

function isAllowed(state: AppState | undefined, kind: string): boolean {
  if (!state || state.paused) return false;
  if (kind === 'update') return state.config.updateSound !== false;
  return !state.chatDisabled && state.config.messageSound !== false && settingOf(state, kind)?.enabled !== false;
}

export function createSounds({ createContext, now }: SoundOutput = output): Sounds {
  let state: AppState | undefined;
  let context: AudioContext | undefined;
  let lastPlayedAt = Number.NEGATIVE_INFINITY;
  let policy = '';
  /** Counts the changes of what may sound: a tone that waited through one is out of date. */
  let epoch = 0;
  const sounding = new Map<OscillatorNode, string | undefined>();
  /** Tones on their way to sound. */
  let startingTones = 0;

  /** An output that runs on in silence costs power, and keeps laptops awake. */
  function rest(): void {
    if (!sounding.size && !startingTones && context?.state === 'running') void context.suspend();
  }

  async function ready(): Promise<AudioContext> {
    if (!context || context.state === 'closed') context = createContext();
    const late = new Promise<never>((_, reject) =>
      setTimeout(() => reject(UserError.of(t('Audio nicht bereit'))), TIMEOUT),
    );
    await Promise.race([context.resume(), late]);
    return context;
  }

  return {
    choices: Object.keys(TONES),
    async play(requestedTone, preview = false, kind = 'message') {
      const chosen = state && !preview && kind !== 'update' ? settingOf(state, kind)?.tone : undefined;
      const tone = chosen || requestedTone;
      // This is asked again when the output is awake: another tone may have waited for it as well.
      const mayPlay = () => preview || (isAllowed(state, kind) && now() - lastPlayedAt >= PAUSE);
      if (!isTone(tone) || !mayPlay()) return false;
      const startEpoch = epoch;
      startingTones++;
      try {
        const audio = await ready();
        if (audio.state !== 'running' || !mayPlay() || (!preview && startEpoch !== epoch)) return false;
        lastPlayedAt = now();
        for (const note of playTone(audio, tone)) {
          sounding.set(note, preview ? undefined : kind);
          note.addEventListener('ended', () => {
            sounding.delete(note);
            rest();
          });
        }
        return true;
      } finally {
        startingTones--;
        rest();
      }
    },
    update(next) {
      state = next;
      const { account, paused, chatDisabled, config } = next;
      const { messageSound, updateSound, chatSounds } = config;
      const signature = JSON.stringify([account?.id, paused, chatDisabled, messageSound, updateSound, chatSounds]);
      if (signature !== policy) epoch++;
      policy = signature;
      for (const [note, kind] of sounding) if (kind !== undefined && !isAllowed(next, kind)) note.stop();
    },
  };
}

export const sounds = createSounds();
