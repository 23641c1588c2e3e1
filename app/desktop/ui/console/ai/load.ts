// The names of all source files are long, and hardly ever others: the page keeps them, and tells the server which it has.
import type { AiOverview } from '../../../../shared/console/ai-actions.ts';
import type { DevelopmentWorker } from '../../../../shared/console/source-jobs-actions.ts';
import type { Page } from '../page.ts';

export function createLoad(page: Page): () => Promise<AiOverview> {
  let known: DevelopmentWorker['sourceCatalog'] | undefined;
  return async () => {
    const overview = await page.ask('admin-ai', known ? { sourceDigest: known.sourceDigest } : {});
    const { developmentWorker: worker } = overview;
    const told = worker?.sourceCatalog;
    if (worker && known && told?.sourceDigest === known.sourceDigest) {
      return { ...overview, developmentWorker: { ...worker, sourceCatalog: known } };
    }
    // Who isn't told of any may be told later.
    known = told && Object.keys(told.files).length > 0 ? told : undefined;
    return overview;
  };
}
