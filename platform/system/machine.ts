import { release } from 'node:os';

/** What the machine runs on, in the system's own words. */
export interface Machine {
  readonly osVersion: string;
  readonly architecture: string;
}

export const machine = (): Machine => ({ osVersion: release(), architecture: process.arch });
