// Which tone an event plays, if any.
import { fieldsOf, isRecord } from '../is-record.ts';

export const kinds = ['private', 'group', 'global'] as const;
export const tones = ['klar', 'sanft', 'perle', 'impuls', 'welle'] as const;
export type ChatKind = (typeof kinds)[number];
export type Tone = (typeof tones)[number];

/** An empty tone means the general one. */
export type ChatSoundPreferences = { [Kind in ChatKind]: { enabled: boolean; tone: Tone | '' } };

export const isTone = (value: unknown): value is Tone => tones.includes(value as Tone);
const isKind = (value: unknown): value is ChatKind => kinds.includes(value as ChatKind);

/** What was stored for a kind, unchecked. */
function entry(value: unknown, kind: ChatKind): { readonly enabled?: unknown; readonly tone?: unknown } {
  const stored = isRecord(value) ? value[kind] : undefined;
  return fieldsOf(stored);
}

const forEachKind = (make: (kind: ChatKind) => { enabled: boolean; tone: Tone | '' }): ChatSoundPreferences => ({
  private: make('private'),
  group: make('group'),
  global: make('global'),
});

/** Complete preferences from whatever was stored. */
export const preferences = (value: unknown): ChatSoundPreferences =>
  forEachKind((kind) => {
    const { enabled, tone } = entry(value, kind);
    return { enabled: enabled !== false, tone: isTone(tone) ? tone : '' };
  });

/** The valid parts of a change, applied. A tone can be changed, but not taken back. */
export function patch(current: unknown, value: unknown): ChatSoundPreferences {
  const known = preferences(current);
  return forEachKind((kind) => {
    const { enabled, tone } = entry(value, kind);
    return {
      enabled: typeof enabled === 'boolean' ? enabled : known[kind].enabled,
      tone: isTone(tone) ? tone : known[kind].tone,
    };
  });
}

export interface SoundSettings {
  readonly messageSound?: boolean;
  readonly updateSound?: boolean;
  readonly notificationSound?: string;
  readonly chatSounds?: unknown;
}

/** "message" and "update" are heard as private; update tones always use the general tone. */
export function resolve(
  settings: SoundSettings,
  kind = 'private',
  id?: string,
): { enabled: boolean; id: string; kind: string } {
  const group = preferences(settings.chatSounds)[isKind(kind) ? kind : 'private'];
  const enabled = kind === 'update' ? settings.updateSound !== false : settings.messageSound !== false && group.enabled;
  const tone = id || (kind !== 'update' && group.tone) || settings.notificationSound || 'klar';
  return { enabled, id: tone, kind: kind === 'message' ? 'private' : kind };
}
