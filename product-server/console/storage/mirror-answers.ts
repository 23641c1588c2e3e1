// What the owner is answered about the copy of the backups on their PC.
import { exactOptional, literal, maxLength, nullable, number, object, picklist, pipe, string } from 'valibot';
import { type MIRROR_ACTIONS, MIRROR_ORDERS, type MirrorActions } from '../../../app/shared/console/mirror-actions.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import { mirrorValues } from '../../mirror/mirror.ts';
import type { Area } from '../console-answers.ts';
import type { Operator } from '../operators.ts';

const text = pipe(string(), maxLength(200));
const PASSWORD_LENGTH = 16_384;

/** Owners from the server's start need a second factor here, too: this reaches into somebody's PC. */
export const mayEditMirror = ({ operators }: Pick<Ground, 'operators'>, { member, rights }: Operator): boolean =>
  rights.effective['admin-backup-mirror-command'] && operators.factor.isSetUp(member.id);

export function mirrorArea(ground: Ground): Area<MirrorActions, typeof MIRROR_ACTIONS> {
  const { mirror, proofs } = ground;
  const needFactor = (operator: Operator) => {
    if (!mayEditMirror(ground, operator)) throw Refused.of('Richte zuerst deinen zweiten Faktor ein.', 403);
  };
  return {
    answers: {
      'admin-backup-mirror-command': {
        takes: object({
          command: picklist([...MIRROR_ORDERS, 'cancel-pending']),
          controlRevision: number(),
          confirmed: literal(true),
          jobId: nullable(text),
          revision: nullable(number()),
          runNonce: nullable(text),
          snapshotId: exactOptional(text),
          commandId: exactOptional(text),
        }),
        run(command, operator) {
          needFactor(operator);
          operator.log({ kind: 'mirror', id: command.command });
          mirror.order(command);
          return {};
        },
      },
      'admin-backup-mirror-settings': {
        takes: object({
          revision: number(),
          values: mirrorValues,
          password: exactOptional(pipe(string(), maxLength(PASSWORD_LENGTH))),
        }),
        async first({ revision, values, password }, operator) {
          const { member, log } = operator;
          needFactor(operator);
          const target = { kind: 'setting', id: 'mirror' };
          log(target);
          if (values.enabled && !mirror.settings.now().values.enabled) {
            if (!password) throw Refused.of('Zum Einschalten ist dein Inhaberpasswort nötig.', 403);
            await proofs.own(member, password);
          }
          return () => {
            const { before, after } = mirror.settings.change(revision, values);
            log(target, before, after);
            return {};
          };
        },
      },
    },
  };
}
