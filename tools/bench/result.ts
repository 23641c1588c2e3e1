/** One comparison: ours and the peer, measured in turn in one run. */
export interface BenchResult {
  readonly name: string;
  readonly ours: number;
  readonly peer: number;
  /** Where nobody else does the same, `peer` is what we allow ourselves at most. */
  readonly isLimit?: true;
  readonly unit: string;
  readonly higherIsBetter: boolean;
  /** Ours over the peer. */
  readonly ratio: number;
}

export const median = (values: readonly number[]): number =>
  [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;
