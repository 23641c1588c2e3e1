// Where macOS keeps its applications: no program of theirs lies on the path.
import { posix } from 'node:path';

/** All places in which the program of an application may lie. */
export const macPrograms = (home: string, application: string, program = application): string[] =>
  ['/', home].map((place) => posix.join(place, 'Applications', `${application}.app/Contents/MacOS`, program));
