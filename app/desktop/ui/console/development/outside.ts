// What other scripts find of the development page on the window.
import { render, type TemplateResult } from 'lit-html';
import { model, transferPercent } from '../../../../shared/console/publication-model.ts';
import { PUBLICATION_STAGES } from '../../../../shared/console/publication-progress.ts';
import type { ReleaseArea } from '../../../../shared/console/review-workspace.ts';
import { type Render, rendererOf } from '../hosted-area.ts';
import { isServed } from '../served-host.ts';
import { absentAreaCard, areaLabel, areaLayout } from './approval/areas.ts';
import { celebrateRelease } from './ground/celebration.ts';
import { render as renderProgress } from './ground/progress-panel.ts';
import { open } from './open.ts';
import { versionOverview } from './versions/version-overview.ts';

function elementOf(template: TemplateResult): Element | null {
  const place = document.createElement('div');
  render(template, place);
  return place.firstElementChild;
}

const draw = rendererOf('development', open);

export const TivoraDevelopment = (host: HTMLElement): ReturnType<Render> | undefined => {
  const controller = draw(host, { navigate: (page: string) => location.assign(`#${page}`) });
  // Where the page can't ask the server, it only leads to one that can: there is nothing to control.
  return isServed() ? controller : undefined;
};

export const TivoraReleaseCelebration = celebrateRelease;

export const TivoraPublicationProgress = {
  stages: PUBLICATION_STAGES,
  transferPercent,
  model,
  render: renderProgress,
};

export const TivoraDevelopmentPresentation = Object.freeze({
  areaLabel,
  absentAreaCard: (id: string) => elementOf(absentAreaCard(id)),
  areaLayout: (grid: HTMLElement, areas: readonly ReleaseArea[], card: (area: ReleaseArea) => unknown) =>
    void render(areaLayout(areas, card), grid),
  versionOverview: (...given: Parameters<typeof versionOverview>) => elementOf(versionOverview(...given)),
});
