// What operators are answered about the worker that prepares changes. Nothing that it proposes is applied from here.
import {
  array,
  boolean,
  type GenericSchema,
  maxLength,
  minLength,
  object,
  picklist,
  pipe,
  regex,
  string,
  trim,
} from 'valibot';
import { KEY_LENGTH, PROJECT_LABEL_LENGTH } from '../../../app/shared/console/ai-actions.ts';
import {
  INSTRUCTION_LENGTH,
  MOST_EURO,
  MOST_FILES,
  MOST_SOURCE_BYTES,
  mayCancel,
  mayInspect,
  RESPONSE,
  type SOURCE_JOBS_ACTIONS,
  type SourceJobsActions,
  TITLE_LENGTH,
} from '../../../app/shared/console/source-jobs-actions.ts';
import { sha256 } from '../../../platform/files/digest.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import { id, revision, whole } from '../../schemas.ts';
import type { Area } from '../console-answers.ts';

type In = { readonly [Name in keyof SourceJobsActions]: GenericSchema<unknown, SourceJobsActions[Name]['in']> };

const text = (least: number, most: number) => pipe(string(), trim(), minLength(least), maxLength(most));
const TAKES: In = {
  'admin-development-configure': object({
    revision,
    enabled: boolean(),
    monthlyLimitEuro: whole(1, MOST_EURO),
    password: string(),
  }),
  'admin-development-credential': object({
    mode: picklist(['replace', 'delete']),
    revision,
    apiKey: text(0, KEY_LENGTH),
    projectLabel: text(0, PROJECT_LABEL_LENGTH),
  }),
  'admin-development-submit': object({
    requestId: id,
    title: text(TITLE_LENGTH.least, TITLE_LENGTH.most),
    instruction: text(INSTRUCTION_LENGTH.least, INSTRUCTION_LENGTH.most),
    files: pipe(array(string()), minLength(1), maxLength(MOST_FILES)),
    sourceDigest: string(),
  }),
  'admin-development-detail': object({ id }),
  'admin-development-cancel': object({ id, revision }),
  'admin-development-inspect': object({
    id,
    revision,
    responseId: pipe(string(), trim(), regex(new RegExp(`^${RESPONSE}$`))),
  }),
};

const conflict = (message: string) => Refused.of(message, 409);

export function sourceJobsArea(ground: Ground): Area<SourceJobsActions, typeof SOURCE_JOBS_ACTIONS> {
  const { ai, develop, proofs, sourceJobs } = ground;
  const { settings, jobs, source, schedule } = sourceJobs;

  /** Gives the SHA-256 of each chosen file, if the source still is as it was shown. */
  async function checksumsOf(paths: readonly string[], digest: string): Promise<Record<string, string>> {
    const catalogue = await source.catalogue(true);
    if (!catalogue) throw conflict('Das geprüfte Quellpaket ist noch nicht eingerichtet.');
    if (catalogue.digest !== digest)
      throw conflict('Die Quelldateien haben sich geändert. Bitte lade den aktuellen Stand.');
    const sizes = paths.map((path) => catalogue.files.get(path) ?? Number.NaN);
    if (sizes.includes(Number.NaN)) throw Refused.of('Diese Datei gehört nicht zum Quellpaket.');
    if (sizes.reduce((sum, bytes) => sum + bytes, 0) > MOST_SOURCE_BYTES) {
      throw conflict('Die Dateien sind zusammen größer als 192 KiB.');
    }
    return Object.fromEntries(await Promise.all(paths.map(async (path) => [path, sha256(await source.read(path))])));
  }

  return {
    answers: {
      'admin-development-configure': {
        takes: TAKES['admin-development-configure'],
        async first({ revision, enabled, monthlyLimitEuro, password }, { member, log, afterwards }) {
          const target = { kind: 'setting', id: 'development-worker' };
          log(target);
          const { values } = settings.now();
          if (enabled && !develop) {
            throw conflict('Auf diesem Server ist kein Dienst angeschlossen, der Änderungen vorbereitet.');
          }
          if (enabled && !ai.keys.open('development')) throw conflict('Der eigene API-Zugang fehlt noch.');
          if ((enabled && !values.enabled) || monthlyLimitEuro > values.monthlyLimitEuro) {
            await proofs.own(member, password);
          }
          return () => {
            const { before, after } = settings.change(revision, { enabled, monthlyLimitEuro });
            log(target, before, after);
            afterwards(schedule.go);
            return {};
          };
        },
      },
      'admin-development-credential': {
        takes: TAKES['admin-development-credential'],
        run({ mode, revision, apiKey, projectLabel }, { log }) {
          const target = { kind: 'ai-access', id: 'development' };
          log(target);
          if (mode === 'replace' && !apiKey) throw Refused.of('Bitte den eigenen Projektschlüssel eingeben.');
          const key = mode === 'replace' ? apiKey : '';
          const hadKey = ai.keys.open('development') !== undefined;
          const { before, after } = ai.keys.change('development', revision, { key, projectLabel });
          // Another key alone starts nothing that costs money, also after a restore: the worker rests until its owner
          // switches it on.
          if (mode === 'delete' || !hadKey) settings.change(settings.now().revision, { enabled: false });
          log(target, before, after);
          return {};
        },
      },
      'admin-development-submit': {
        takes: TAKES['admin-development-submit'],
        async first({ files: paths, sourceDigest, ...job }, { log, afterwards }) {
          // After a lost answer, the same job comes again, whatever has become of the files.
          const isKnown = jobs.has(job.requestId);
          const files = isKnown
            ? Object.fromEntries(paths.map((path) => [path, '']))
            : await checksumsOf(paths, sourceDigest);
          return () => {
            const made = jobs.submit({ ...job, files });
            log({ kind: 'development', id: made }, undefined, { files: paths.length });
            afterwards(schedule.go);
            return {};
          };
        },
      },
      'admin-development-detail': {
        takes: TAKES['admin-development-detail'],
        run: ({ id }) => ({ job: jobs.detail(id) }),
      },
      'admin-development-cancel': {
        takes: TAKES['admin-development-cancel'],
        run({ id, revision }, { log }) {
          const target = { kind: 'development', id };
          log(target);
          const { state } = jobs.find(id);
          if (state === 'cancelled' || state === 'cancel-requested') return {};
          jobs.seen(id, revision);
          if (!mayCancel(state)) throw conflict('Dieser Auftrag ist schon beendet.');
          const isCalling = ai.calls.of('development', id)?.state === 'running';
          const next = isCalling ? 'cancel-requested' : 'cancelled';
          jobs.move(id, next, { event: isCalling ? 'Abbruch angefordert' : 'Abgebrochen' });
          log(target, { state }, { state: next });
          return {};
        },
      },
      'admin-development-inspect': {
        takes: TAKES['admin-development-inspect'],
        run({ id, revision, responseId }, { log, afterwards }) {
          const target = { kind: 'development', id };
          log(target);
          const { state, response } = jobs.find(id);
          if (state === 'inspection-requested' && response === responseId) return {};
          jobs.seen(id, revision);
          if (!mayInspect(state)) throw conflict('Bei diesem Auftrag gibt es keinen Aufruf mit unbekanntem Ausgang.');
          jobs.move(id, 'inspection-requested', { event: 'Prüfung vorgemerkt', response: responseId });
          log(target, { state }, { state: 'inspection-requested' });
          afterwards(schedule.go);
          return {};
        },
      },
    },
  };
}
