// What owners are answered when they change how the service runs.
import { boolean, exactOptional, maxLength, number, object, picklist, pipe, record, string, union } from 'valibot';
import type {
  OPERATING_ACTIONS,
  OperatingActions,
  OperatingGroup,
} from '../../app/shared/console/operating-actions.ts';
import { check } from '../actions.ts';
import { type Ground, Refused } from '../endpoint.ts';
import type { Area } from './console-answers.ts';
import { type Group, OPERATING_GROUPS, operatingOf } from './operating.ts';

const PASSWORD_LENGTH = 16_384;

export function operatingArea({ settings, proofs }: Ground): Area<OperatingActions, typeof OPERATING_ACTIONS> {
  const operating = operatingOf(settings);
  const target = { kind: 'setting', id: 'operating' };
  return {
    answers: {
      'admin-feature-save': {
        takes: object({
          group: picklist(Object.keys(OPERATING_GROUPS) as OperatingGroup[]),
          revision: number(),
          values: record(string(), union([boolean(), number()])),
          password: exactOptional(pipe(string(), maxLength(PASSWORD_LENGTH))),
        }),
        async first({ group, revision, values, password }, { member, log }) {
          log(target);
          const { fields, guarded = [], applies }: Group = OPERATING_GROUPS[group];
          const shapes = Object.entries(fields).map(([key, { shape }]) => [key, shape] as const);
          const wanted = check(object(Object.fromEntries(shapes)), values);
          const now: Readonly<Record<string, unknown>> = operating.now().values;
          if (guarded.some((key) => wanted[key] && !now[key])) {
            if (!password) throw Refused.of('Zum Einschalten ist dein Inhaberpasswort nötig.', 403);
            await proofs.own(member, password);
          }
          return () => {
            const { before, after } = operating.change(revision, wanted);
            log(target, before, after);
            return { settings: { ...after, revision: operating.now().revision }, applies };
          };
        },
      },
    },
  };
}
