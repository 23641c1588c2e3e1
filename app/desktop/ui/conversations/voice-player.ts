// A voice message, or any other sound: a button, how far it is, and how long it takes.
import { html, type TemplateResult } from 'lit-html';
import { AsyncDirective } from 'lit-html/async-directive.js';
import { directive } from 'lit-html/directive.js';
import { cssValues } from '../../../page/kit/css-values.ts';
import { icon } from '../../../page/kit/icon.ts';
import { toast } from '../../../page/kit/toast.ts';
import { t } from '../../../page/texts.ts';
import type { MediaFile } from '../../../shared/layers/layer-contents.ts';
import { minutes } from './voice.ts';

/** A position behind the end of any sound, in seconds. */
const PAST_END = 1e7;

const nextEvent = (audio: HTMLAudioElement, event: string) =>
  new Promise<void>((done) => audio.addEventListener(event, () => done(), { once: true }));

/** A recording says only at its end how long it is. */
async function findLength(audio: HTMLAudioElement): Promise<void> {
  if (audio.duration !== Number.POSITIVE_INFINITY) return;
  const found = nextEvent(audio, 'durationchange');
  audio.currentTime = PAST_END;
  await found;
  audio.currentTime = 0;
}

/** What was pressed last, until it plays: on a slow line it takes its time. */
let coming: HTMLAudioElement | undefined;

function expectSound(audio?: HTMLAudioElement): void {
  const last = coming;
  coming = audio;
  // A player is drawn at the events of its sound.
  for (const changed of [last, audio]) changed?.dispatchEvent(new Event('waiting'));
}

async function play(audio: HTMLAudioElement): Promise<void> {
  expectSound(audio);
  try {
    if (audio.error) audio.load();
    if (audio.readyState === 0) await Promise.race([nextEvent(audio, 'loadedmetadata'), nextEvent(audio, 'error')]);
    await findLength(audio);
    // Another one may have been pressed meanwhile, or the conversation closed.
    if (coming === audio && audio.isConnected) await audio.play();
  } catch {
    if (coming === audio) toast(t('Medium konnte gerade nicht geladen werden.'), { tone: 'bad' });
  } finally {
    if (coming === audio) expectSound();
  }
}

class Player extends AsyncDirective {
  #audio: HTMLAudioElement | undefined;

  render(file: MediaFile, title: string): TemplateResult {
    const audio = this.#audio;
    const show = ({ target }: Event) => {
      this.#audio = target as HTMLAudioElement;
      this.setValue(this.render(file, title));
    };
    const length = Number.isFinite(audio?.duration) ? (audio?.duration ?? 0) : 0;
    const at = Math.min(audio?.currentTime ?? 0, length);
    const isComing = audio !== undefined && audio === coming;
    const isPlaying = isComing || audio?.paused === false;
    const name = isPlaying ? t('Anhalten') : t('Abspielen');
    const time = [at ? minutes(at * 1000) : '', length ? minutes(length * 1000) : ''].filter(Boolean).join(' / ');
    const press = ({ currentTarget }: Event) => {
      const own = (currentTarget as Element).parentElement?.querySelector('audio');
      if (own?.paused && own !== coming) return void play(own);
      expectSound();
      own?.pause();
    };
    const seek = ({ target }: Event) => {
      if (audio) audio.currentTime = Number((target as HTMLInputElement).value);
    };
    return html`<span class="voice" role="group" aria-label=${title}>
      <button type="button" class="btn icon" title=${name} aria-label=${name} @click=${press}>${icon(isPlaying ? 'pause' : 'play')}</button>
      <input type="range" aria-label=${t('Stelle')} aria-valuetext=${time || '0:00'} max=${length || 1} step="any" .value=${String(at)}
        ?disabled=${!length} @input=${seek} ${cssValues({ at: length ? `${(at * 100) / length}%` : undefined })}>
      <small>${isComing && !length ? t('Datei wird geladen …') : time}</small>
      <audio src=${window.Tivora.mediaURL(file.id)} preload="metadata" @durationchange=${show} @timeupdate=${show} @waiting=${show}
        @play=${show} @pause=${show} @ended=${show}></audio></span>`;
  }
}
export const voicePlayer = directive(Player);
