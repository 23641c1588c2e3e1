// What the owner is answered about the copy of the backups on their PC.
import { any, number, object } from 'valibot';
import type { MIRROR_ACTIONS, MirrorActions } from '../../../app/shared/console/mirror-actions.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import type { Area } from '../console-answers.ts';

const unable = () => Refused.of('Dieser Server kann noch keine Kopie auf einen PC geben.', 503);

export function mirrorArea(_: Ground): Area<MirrorActions, typeof MIRROR_ACTIONS> {
  return {
    answers: {
      'admin-backup-mirror-command': {
        takes: any(),
        run() {
          throw unable();
        },
      },
      'admin-backup-mirror-settings': {
        takes: object({ revision: number(), values: any() }),
        run() {
          throw unable();
        },
      },
    },
  };
}
