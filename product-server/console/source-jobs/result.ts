// What the service outside has proposed: bounded, and text all of it.
import { array, exactOptional, type InferOutput, maxLength, number, object, pipe, safeParse } from 'valibot';
import type { SourceJobResult } from '../../../app/shared/console/source-jobs-actions.ts';
import type { DevelopmentAnswer } from '../../ai/develop-service.ts';
import { text } from '../../schemas.ts';

const PROPOSAL = object({
  summary: text(20_000),
  modelTestSummary: text(20_000),
  patches: pipe(array(object({ path: text(500), content: text(1_000_000) })), maxLength(50)),
  providerShellEvidence: pipe(
    array(
      object({
        commands: pipe(array(text(10_000)), maxLength(50)),
        outcome: text(200),
        exitCode: exactOptional(number()),
        stdout: text(100_000),
        stderr: text(100_000),
      }),
    ),
    maxLength(50),
  ),
});

export interface ReadResult {
  readonly result?: SourceJobResult;
  /** Why somebody has to look at the proposal first. */
  readonly error?: 'unreadable' | 'other-files';
  /** In millionths of a euro; what isn't told counts as the most that was allowed. */
  readonly cost?: number;
}

/** `files` has the SHA-256 of the content for each path that the job is about. */
export function readResult(answer: DevelopmentAnswer, files: Readonly<Record<string, string>>): ReadResult {
  const { proposal, costMicros } = answer;
  const cost = Number.isSafeInteger(costMicros) && costMicros >= 0 ? { cost: costMicros } : {};
  const read = safeParse(PROPOSAL, proposal);
  if (!read.success) return { ...cost, error: 'unreadable' };
  const isOther = read.output.patches.some(({ path }) => !Object.hasOwn(files, path));
  return { ...cost, ...(isOther && { error: 'other-files' as const }), result: resultOf(read.output, files) };
}

const resultOf = (
  { patches, providerShellEvidence, ...rest }: InferOutput<typeof PROPOSAL>,
  files: Readonly<Record<string, string>>,
): SourceJobResult => ({
  ...rest,
  patches: patches.map((patch) => ({
    ...patch,
    beforeSha256: (Object.hasOwn(files, patch.path) && files[patch.path]) || '',
  })),
  providerShellObserved: providerShellEvidence.length > 0,
  providerShellEvidence,
});
