// What other scripts find on the window: the parts of the page about AI, drawn where they ask for them, and its
// dialogues.
import type { AiWorker, ApiCredentialSlot, HelpAssistantOverview } from '../../../../shared/console/ai-actions.ts';
import { type Kit, rendererOf } from '../hosted-area.ts';
import { type Page, view } from '../page.ts';
import { open } from './ai.ts';
import { credentialOverview } from './credentials.ts';
import { credentialConfigure } from './edit-credential.ts';
import { configure } from './edit-worker.ts';
import { configureHelp, helpAssistantPanel } from './help-assistant.ts';
import { projectOverview } from './project.ts';
import { purposeAccounting } from './purposes.ts';

export type AiKit = Kit & { readonly credentialSlots?: readonly ApiCredentialSlot[] };

/** Draws a part that its host has the data for. After a change, the host loads them anew. */
export function draw<Given>(element: HTMLElement, given: Given, kit: AiKit, part: (page: Page) => unknown): void {
  const load = async () => {
    await kit.refresh?.(true);
    return given;
  };
  rendererOf('ai', (page) => view({ load, draw: () => part(page) }))(element, given ?? {}, kit);
}

/** The page that a dialogue needs, where a host opens it outside of any page. */
export function pageOf(kit: AiKit): Page {
  let found: Page | undefined;
  draw(document.createElement('div'), {}, kit, (page) => {
    found = page;
  });
  return found as Page;
}

export const TivoraAdminAi = {
  render: rendererOf('ai', open),
  configure: (worker: AiWorker, kit: AiKit) => configure(pageOf(kit), worker),
  projectOverview: (element: HTMLElement, report: Parameters<typeof projectOverview>[0], kit: AiKit) =>
    draw(element, report, kit, () => projectOverview(report)),
  purposeAccounting: (element: HTMLElement, accounting: Parameters<typeof purposeAccounting>[1], kit: AiKit) =>
    draw(element, accounting, kit, (page) => purposeAccounting(page, accounting, kit.credentialSlots)),
  credentialOverview: (element: HTMLElement, credentials: Parameters<typeof credentialOverview>[1], kit: AiKit) =>
    draw(element, credentials, kit, (page) => credentialOverview(page, credentials)),
  credentialConfigure: (slot: ApiCredentialSlot, kit: AiKit) => credentialConfigure(pageOf(kit), slot),
};

export const TivoraAdminHelpAssistant = {
  render: (element: HTMLElement, overview: HelpAssistantOverview | undefined, kit: AiKit) =>
    draw(element, overview, kit, (page) => helpAssistantPanel(page, overview)),
  configure: (overview: HelpAssistantOverview, kit: AiKit) => configureHelp(pageOf(kit), overview),
};
