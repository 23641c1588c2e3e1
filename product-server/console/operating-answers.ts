// What owners are answered about how the service runs, and when they change it.
import { boolean, exactOptional, maxLength, number, object, picklist, pipe, record, string, union } from 'valibot';
import type {
  FeatureCenter,
  OPERATING_ACTIONS,
  OperatingActions,
  OperatingGroup,
  SettingsGroupSpec,
} from '../../app/shared/console/operating-actions.ts';
import { check } from '../actions.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { type Group, OPERATING_GROUPS, operatingOf } from '../operating.ts';
import { seconds } from '../seconds.ts';
import type { Area } from './console-answers.ts';
import { catalogueOf, stepsOf } from './function-catalogue.ts';
import { pagesOf } from './shell-answers.ts';

const PASSWORD_LENGTH = 16_384;

const LIMITS = [
  'Der persönliche Authenticator im Control Room behält seine eigene Freigabedauer. Sie lässt sich hier nicht verlängern.',
  'Nichts repariert sich von selbst: Der Monitor meldet Störungen, beheben muss sie ein Mensch.',
];

/** Gives a group of settings without what only the server needs. */
const specOf = ({ title, fields }: Group): SettingsGroupSpec => ({
  title,
  fields: Object.fromEntries(Object.entries(fields).map(([key, { schema: _, start: __, ...spec }]) => [key, spec])),
});
const GROUPS = Object.fromEntries(
  Object.entries(OPERATING_GROUPS).map(([key, group]) => [key, specOf(group)]),
) as unknown as FeatureCenter['groups'];

export function operatingArea({ settings, proofs, clock }: Ground): Area<OperatingActions, typeof OPERATING_ACTIONS> {
  const operating = operatingOf(settings);
  const target = { kind: 'setting', id: 'operating' };
  return {
    answers: {
      'admin-feature-center': {
        takes: object({}),
        run(_, { rights }) {
          const pages = pagesOf(rights);
          const { revision, values } = operating.now();
          return {
            catalog: catalogueOf(pages),
            groups: GROUPS,
            settings: { ...values, revision },
            humanOperation: stepsOf(pages),
            limits: LIMITS,
            backupPolicyCapability: { windowEditable: true },
            at: seconds(clock.now()),
          };
        },
      },
      'admin-feature-save': {
        takes: object({
          group: picklist(Object.keys(OPERATING_GROUPS) as OperatingGroup[]),
          revision: number(),
          values: record(string(), union([boolean(), number()])),
          password: exactOptional(pipe(string(), maxLength(PASSWORD_LENGTH))),
        }),
        async first({ group, revision, values, password }, { member, log }) {
          log(target);
          const { fields, guarded = [], wrong, applies }: Group = OPERATING_GROUPS[group];
          const schemas = Object.entries(fields).map(([key, { schema }]) => [key, schema] as const);
          const newValues = check(object(Object.fromEntries(schemas)), values);
          const refusal = wrong?.(newValues);
          if (refusal !== undefined) throw Refused.of(refusal);
          const now: Readonly<Record<string, unknown>> = operating.now().values;
          if (guarded.some((key) => newValues[key] && !now[key])) {
            if (!password) throw Refused.of('Zum Einschalten ist dein Inhaberpasswort nötig.', 403);
            await proofs.own(member, password);
          }
          return () => {
            const { before, after } = operating.change(revision, newValues);
            log(target, before, after);
            return { settings: { ...after, revision: operating.now().revision }, applies };
          };
        },
      },
    },
  };
}
