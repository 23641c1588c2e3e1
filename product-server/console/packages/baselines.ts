// What the owner last handed in at each store, as they confirm it. Nothing else is concluded from it.
import { array, boolean, number, object, string } from 'valibot';
import type { BaselineStore, StoresReport, SubmissionBaseline } from '../../../app/shared/console/stores-actions.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import { seconds } from '../../seconds.ts';
import type { Setting } from '../../settings.ts';

const SCHEMA = object({
  known: boolean(),
  version: string(),
  submittedOn: string(),
  evidence: string(),
  packageSha256: string(),
});
const START: SubmissionBaseline = { known: false, version: '', submittedOn: '', evidence: '', packageSha256: '' };
const CHANGE = object({ at: number(), store: string(), known: boolean(), version: string() });
const MOST_CHANGES = 20;

const VERSION = /^\d{1,5}(?:\.\d{1,5}){1,3}$/;
const SHA256 = /^[0-9a-f]{64}$/i;
const isDay = (text: string) =>
  /^\d{4}-\d\d-\d\d$/.test(text) && new Date(`${text}T00:00Z`).toJSON()?.startsWith(text) === true;

/**
 * Checks a baseline that is confirmed. Others may hold anything: their fields are locked, and nobody could mend them.
 */
function check({ known, version, submittedOn, packageSha256 }: SubmissionBaseline): void {
  if (!known) return;
  if (!VERSION.test(version)) throw Refused.of('Welche Version wurde eingereicht? Sie sieht aus wie 0.38.16.');
  if (submittedOn && !isDay(submittedOn)) throw Refused.of('Diesen Tag gibt es nicht.');
  if (packageSha256 && !SHA256.test(packageSha256)) {
    throw Refused.of('Eine SHA-256 hat 64 Zeichen, von 0 bis 9 und von a bis f.');
  }
}

export interface Baselines {
  of(store: BaselineStore): Pick<ReturnType<Setting<SubmissionBaseline>['now']>, 'revision' | 'values'>;
  /** Saves a baseline. Saving the same again changes nothing. */
  save(
    store: BaselineStore,
    revision: number,
    baseline: SubmissionBaseline,
  ): { readonly before: SubmissionBaseline; readonly after: SubmissionBaseline };
  history(): StoresReport['baselineHistory'];
}

export function openBaselines({ settings, clock }: Pick<Ground, 'settings' | 'clock'>): Baselines {
  const records = {
    chromium: settings.of('submission-chromium', SCHEMA, START),
    firefox: settings.of('submission-firefox', SCHEMA, START),
  };
  const changes = settings.of('submission-changes', object({ list: array(CHANGE) }), { list: [] });
  return {
    of: (store) => records[store].now(),
    save(store, revision, baseline) {
      check(baseline);
      const revisionBefore = records[store].now().revision;
      const settingChange = records[store].change(revision, baseline);
      if (records[store].now().revision !== revisionBefore) {
        const { revision: last, values } = changes.now();
        const { known, version } = baseline;
        const change = { at: seconds(clock.now()), store, known, version };
        changes.change(last, { list: [change, ...values.list].slice(0, MOST_CHANGES) });
      }
      return settingChange;
    },
    history: () => changes.now().values.list,
  };
}
