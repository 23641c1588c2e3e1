// What feedback asks for becomes a working state: what the owner permitted, and small corrections unasked while the worker
// for feedback is on. A service outside changes the pages (`ai/implement-service.ts`). Without one, all of it waits.
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { array, maxLength, minLength, object, pipe, safeParse, string } from 'valibot';
import type { AppliedOperation, FeedbackJob } from '../../app/shared/console/feedback-jobs.ts';
import type { ReleaseItem } from '../../app/shared/console/review-workspace.ts';
import { sha256 } from '../../platform/files/digest.ts';
import type { Implementation, PageText } from '../ai/implement-service.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { createSchedule, type Schedule } from '../schedule.ts';
import { seconds } from '../seconds.ts';
import { withTimeout } from '../timeout.ts';
import { changesOf } from './changes.ts';
import type { FileList } from './file-list.ts';
import type { PageState } from './states.ts';

export interface Corrections {
  /** Why a job that may be carried out isn't. */
  waits(job: Pick<FeedbackJob, 'state'>): string | undefined;
  readonly schedule: Schedule;
}

const TIMEOUT = 600_000;
const TEXTS = /\.(?:html|css|js)$/;
/** In characters: the longest file that the service may give. */
const LONGEST = 8_388_608;

const words = pipe(string(), maxLength(2000));
const answer = object({
  files: pipe(array(object({ path: string(), content: pipe(string(), maxLength(LONGEST)) })), minLength(1)),
  operations: pipe(
    array(object({ file: words, selector: words, property: words, before: words, after: words })),
    maxLength(100),
  ),
});

const LOST = 'Der Ausgang der Umsetzung ist nicht bekannt. Sie wird nicht wiederholt.';
const UNUSABLE = 'Was der Dienst geändert hat, passt nicht zu den Seiten.';
const REFUSED = 'Der Arbeitsstand ließ sich nicht ändern.';

/** Gives nothing where the answer is no change of pages that are there. */
function changeIn(given: Implementation, files: FileList): Implementation | undefined {
  const { success, output } = safeParse(answer, given);
  const isChange = ({ path, content }: PageText) =>
    TEXTS.test(path) && Object.hasOwn(files, path) && files[path]?.sha256 !== sha256(content);
  if (!success || !output.files.every(isChange)) return undefined;
  const isDone = ({ file }: AppliedOperation) => output.files.some(({ path }) => path === file);
  return { files: output.files, operations: output.operations.filter(isDone) };
}

type Origin = Pick<ReleaseItem, 'origin' | 'implementedAt' | 'ticket'>;

/** Notes of earlier changes stay until those are published. Two jobs may have changed the same item. */
function notesOf(before: PageState, files: FileList, about: Origin): PageState['notes'] {
  const notes: Record<string, Origin> = before.published ? {} : { ...before.notes };
  for (const { area, id } of changesOf(before, { ...before, files })) {
    const tickets = [notes[`${area}/${id}`]?.ticket, about.ticket].filter(Boolean);
    notes[`${area}/${id}`] = { ...about, ticket: tickets.join(' · ') };
  }
  return notes;
}

const ticketsOf = ({ notes }: PageState): string[] =>
  Object.values(notes).flatMap(({ ticket }: Origin) => ticket?.split(' · ') ?? []);

export function openCorrections({
  ai,
  clock,
  feedback,
  implement,
  publishing,
}: Pick<Ground, 'ai' | 'clock' | 'feedback' | 'implement' | 'publishing'>): Corrections {
  const { jobs, outside } = feedback;
  const { states, working, publication } = publishing;
  states.whenPublished((state) => jobs.published(ticketsOf(state), state.published?.version ?? ''));

  async function bring(base: PageState, folder: string, { files: changedFiles }: Implementation, about: Origin) {
    const listed = changedFiles.map(
      ({ path, content }) => [path, { sha256: sha256(content), size: Buffer.byteLength(content) }] as const,
    );
    const files = { ...base.files, ...Object.fromEntries(listed) };
    await publication.ended();
    const notes = notesOf(base, files, about);
    return publishing.bring({
      files,
      from: folder,
      changed: changedFiles,
      over: base.digest,
      origin: 'feedback',
      notes,
    });
  }

  const corrections: Corrections = {
    waits({ state }) {
      if (state !== 'approved' && state !== 'auto-preparing') return undefined;
      if (!implement) return 'Auf diesem Server setzt kein Dienst Vorschläge um: Der Vorgang wartet.';
      const { configured, maxDailyCalls } = ai.keys.now('feedback');
      if (!configured) return 'Der Zugang zum KI-Dienst fehlt: Der Vorgang wartet.';
      if (state !== 'approved' && !outside.isOn()) return 'Der KI-Arbeiter ist pausiert: Der Vorgang wartet.';
      if (ai.uses.now('feedback', 'day') >= maxDailyCalls) {
        return 'Die Feedback-KI hat ihr Tageslimit erreicht: Der Vorgang wartet auf morgen.';
      }
      return outside.isResting()
        ? 'Der KI-Dienst hat nicht geantwortet: Der Vorgang wartet höchstens eine Stunde auf den nächsten Versuch.'
        : undefined;
    },
    schedule: createSchedule(next, clock.now),
  };

  /**
   * Names the next call for a ticket: there is another one only once everybody knows how the one before it ended,
   * whatever has become of the state meanwhile.
   */
  function nextCall(ticket: string): string {
    let number = 1;
    while (ai.calls.of('feedback', `${ticket}-${number}`)?.state === 'done') number++;
    return `${ticket}-${number}`;
  }

  /** Carries out one job; tells whether there may be more. */
  async function next(): Promise<boolean> {
    const waitingJob = jobs.next();
    const key = ai.keys.open('feedback');
    if (!waitingJob || !implement || !key || corrections.waits(waitingJob.job)) return false;
    const { state: base, from: workingFolder, isBuilding } = working.now();
    if (!base || isBuilding || publication.open()) return false;
    const { ticket, state } = waitingJob.job;
    const { title, description, diff = '' } = waitingJob.proposal;
    const { model, maxDailyCalls: most } = ai.keys.now('feedback');
    const read = async (path: string) => ({ path, content: await readFile(join(workingFolder, path), 'utf8') });
    const texts = Object.keys(base.files).filter((path) => TEXTS.test(path));
    // Somebody may begin to build there just now: then this waits for the next round, and no call is lost.
    const files = await Promise.all(texts.map(read));
    const end = await ai.calls.once({
      purpose: 'feedback',
      job: nextCall(ticket),
      uses: [{ of: 'feedback', per: 'day', most }],
      async ask(call) {
        const asked = implement({ title, description, diff, files }, { key, model, call });
        const given = await withTimeout(asked, TIMEOUT).catch((error) => {
          outside.rest();
          throw error;
        });
        if (!jobs.isStillWanted(ticket)) return 'unwanted';
        const change = changeIn(given, base.files);
        if (!change) return 'unusable';
        const origin = state === 'approved' ? 'feedback-approved' : 'feedback-automatic';
        try {
          const { id } = await bring(base, workingFolder, change, {
            origin,
            implementedAt: seconds(clock.now()),
            ticket,
          });
          return { revision: id, operations: change.operations };
        } catch (error) {
          if (error instanceof Refused) return 'refused';
          throw error;
        }
      },
      keep(done) {
        if (done === 'unwanted') return;
        if (done === 'unusable') jobs.lost(ticket, UNUSABLE);
        else if (done !== 'refused') jobs.prepared(ticket, done);
        // A change that was made for an older working state is made anew.
        else if (working.now().state?.digest === base.digest) jobs.lost(ticket, REFUSED);
      },
    });
    if (end === 'outcome-unknown') jobs.lost(ticket, LOST);
    return end === 'done' || end === 'outcome-unknown';
  }
  return corrections;
}
