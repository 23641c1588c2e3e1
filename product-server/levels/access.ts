// What each level may do, where owners want that to depend on it. Everything that writes something asks here first;
// changing and deleting one's own things, reporting, blocking and signing in never do.
import { boolean, object, record, string } from 'valibot';
import { type FeatureId, type LevelAccess, mayUse, OPEN } from '../../app/shared/levels/features.ts';
import { levelFor } from '../../app/shared/levels/levels.ts';
import { type Ground, Refused } from '../endpoint.ts';
import type { Setting } from '../settings.ts';

export interface AccessByLevel {
  readonly setting: Setting<LevelAccess>;
  /** Guests are at level 0, or signing out would help. */
  refuse(account: string | undefined, feature: FeatureId): void;
}

export function openAccessByLevel({ database, settings }: Pick<Ground, 'database' | 'settings'>): AccessByLevel {
  const points = database.prepare('SELECT points FROM level_members WHERE account = ?');
  const schema = object({ enabled: boolean(), matrix: record(string(), record(string(), boolean())) });
  const setting = settings.of(
    'level-access',
    schema,
    OPEN as LevelAccess & { matrix: Record<string, Record<string, boolean>> },
  );
  return {
    setting,
    refuse(account, feature) {
      const access = setting.now().values;
      if (!access.enabled) return;
      const level = levelFor(Number(account === undefined ? 0 : (points.get(account)?.points ?? 0)));
      if (mayUse(access, level, feature)) return;
      throw new Refused(
        'Das ist für deine Stufe noch nicht freigegeben. Was du schon kannst, zeigt dir „Dein Weg durch Tivora“.',
        403,
      );
    },
  };
}

/** A file's kind decides which function it belongs to. */
export const featureOfFile = (mime: string): FeatureId =>
  mime.startsWith('image/') ? 'photos' : mime.startsWith('video/') ? 'videos' : 'files';
