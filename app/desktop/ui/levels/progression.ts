// What scripts outside this app find as `TivoraProgression`, on every page that shows people.
import { render } from 'lit-html';
import type { LevelProgress } from '../../../shared/levels/level-state.ts';
import type { ProfileRecord } from '../../../shared/people/profile.ts';
import { UserError } from '../../../shared/user-error.ts';
import { openAwards, openRoadmap } from '../ground/dialogues.ts';
import { collectionFilter } from './collection-filter.ts';
import { legend, showcase } from './level-card.ts';

function element(content: unknown): HTMLElement {
  const host = document.createElement('div');
  render(content, host);
  return host;
}

export const progression = {
  async open(): Promise<void> {
    const problem = await openAwards();
    if (problem) throw UserError.of(problem);
  },
  legend: () => element(legend()),
  showcase: (profile: ProfileRecord) => element(profile.relationship === 'blocked' ? '' : showcase(profile.rewards)),
  filter: collectionFilter,
  roadmap: (progress?: LevelProgress) => openRoadmap(progress),
};
