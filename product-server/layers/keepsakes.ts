// What members keep for themselves: marks on what others wrote, and how their boards are arranged.
import type { ContentMarks, LayerLayout } from '../../app/shared/layers/layer-contents.ts';
import type { Ground } from '../endpoint.ts';

export interface Keepsakes {
  mark(account: string, content: string, kind: keyof ContentMarks, on: boolean): void;
  marks(account: string, content: string): ContentMarks;
  arrange(account: string, layer: string, layout: LayerLayout | null): void;
  layout(account: string, layer: string): LayerLayout | null;
}

export const contentMarksIn = (kinds: readonly unknown[]): ContentMarks => ({
  bookmark: kinds.includes('bookmark'),
  follow: kinds.includes('follow'),
  muted: kinds.includes('muted'),
});

export function openKeepsakes({ database, clock }: Pick<Ground, 'database' | 'clock'>): Keepsakes {
  const add = database.prepare('INSERT OR IGNORE INTO layer_marks VALUES (?, ?, ?, ?)');
  const remove = database.prepare('DELETE FROM layer_marks WHERE account = ? AND content = ? AND kind = ?');
  const kinds = database.prepare('SELECT kind FROM layer_marks WHERE account = ? AND content = ?');
  const keep = database.prepare('INSERT OR REPLACE INTO layer_layouts VALUES (?, ?, ?)');
  const forget = database.prepare('DELETE FROM layer_layouts WHERE account = ? AND layer = ?');
  const layout = database.prepare('SELECT layout FROM layer_layouts WHERE account = ? AND layer = ?');
  return {
    mark: (account, content, kind, on) =>
      void (on ? add.run(account, content, kind, clock.now()) : remove.run(account, content, kind)),
    marks: (account, content) => contentMarksIn(kinds.all(account, content).map(({ kind }) => kind)),
    arrange: (account, layer, layout) =>
      void (layout ? keep.run(account, layer, JSON.stringify(layout)) : forget.run(account, layer)),
    layout(account, layer) {
      const row = layout.get(account, layer);
      return row ? JSON.parse(String(row.layout)) : null;
    },
  };
}
