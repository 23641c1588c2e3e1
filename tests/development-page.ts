// The console's development page alone, with a review interface that says what the test wants:
//   const review = await openDevelopment(workspace(), { 'work-restore': {} });
//   review.now = workspace({ … });   await review.poll();   review.sent('work-restore')
import type { PublicationProgress } from '../app/shared/console/publication-progress.ts';
import type { ReviewWorkspace } from '../app/shared/console/review-workspace.ts';
import { type AloneConsole, type ConsoleContent, openConsole } from './console.ts';

export interface DevelopmentAlone extends AloneConsole {
  /** What the server says from now on. */
  now: ReviewWorkspace;
  progress: PublicationProgress | undefined;
  sent(action: string): readonly Readonly<Record<string, unknown>>[];
  press(name: string): Promise<void>;
  /** Lets the page ask at once, before it is time for that. */
  poll(): Promise<void>;
}

export async function openDevelopment(
  now: ReviewWorkspace,
  answers: ConsoleContent['answers'] = {},
): Promise<DevelopmentAlone> {
  let review: DevelopmentAlone | undefined;
  const console = await openConsole({
    page: 'development',
    served: true,
    answers: {
      // The page may ask before it counts as loaded.
      workspace: () => ({ workspace: review?.now ?? now }),
      progress: () => ({ progress: review?.progress }),
      ...answers,
    },
  });
  review = Object.assign(console, {
    now,
    progress: undefined,
    sent: (action: string) => console.asked.filter(([name]) => name === action).map(([, fields]) => fields),
    press: (name: string) => console.page.getByRole('button', { name, exact: true }).first().click(),
    poll: () => console.page.evaluate(() => void document.dispatchEvent(new Event('visibilitychange'))),
  });
  return review;
}
