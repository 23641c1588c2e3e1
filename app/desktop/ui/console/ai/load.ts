// Loads the page about AI. The names of all source files are long and seldom change: the page keeps them, and tells the
// server which ones it has.
import type { AiOverview } from '../../../../shared/console/ai-actions.ts';
import type { DevelopmentWorker } from '../../../../shared/console/source-jobs-actions.ts';
import type { Page } from '../page.ts';

export function createLoad(page: Page): () => Promise<AiOverview> {
  let knownCatalog: DevelopmentWorker['sourceCatalog'] | undefined;
  return async () => {
    const overview = await page.ask('admin-ai', knownCatalog ? { sourceDigest: knownCatalog.sourceDigest } : {});
    const { developmentWorker: worker } = overview;
    const newCatalog = worker?.sourceCatalog;
    if (worker && knownCatalog && newCatalog?.sourceDigest === knownCatalog.sourceDigest) {
      return { ...overview, developmentWorker: { ...worker, sourceCatalog: knownCatalog } };
    }
    // An empty catalog isn't remembered: the files may come later.
    knownCatalog = newCatalog && Object.keys(newCatalog.files).length > 0 ? newCatalog : undefined;
    return overview;
  };
}
