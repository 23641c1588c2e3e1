// A part of the board on its grid: as large as the reader made it, else as high as what it holds.
import { noChange } from 'lit-html';
import { Directive, directive, type ElementPart } from 'lit-html/directive.js';
import { attachTile, ROW } from '../../../page/kit/tile-sizes.ts';
import type { TileSize } from '../../../shared/layers/layer-contents.ts';

type Save = (size: TileSize | undefined) => Promise<unknown>;

class Tile extends Directive {
  #show: ((size: unknown) => void) | undefined;
  #size: TileSize | undefined;
  #save: Save | undefined;
  render(_size: TileSize | undefined, _save: Save) {
    return noChange;
  }
  override update(part: ElementPart, [size, save]: [TileSize | undefined, Save]) {
    this.#save = save;
    if (!this.#show) this.#show = attachTile(part.element as HTMLElement, size, async (next) => this.#save?.(next));
    else if (size !== this.#size) this.#show(size);
    this.#size = size;
    return noChange;
  }
}
export const tile = directive(Tile);

/** Makes each tile as high as what it holds, but never higher than what one sees of the board. */
export function fitTiles(board: HTMLElement): void {
  const most = Math.floor(board.clientHeight / ROW);
  const tiles = [...board.querySelectorAll<HTMLElement>('.module')];
  const rows = tiles.map((each) => {
    const parts = [...each.querySelectorAll<HTMLElement>(':scope > .inside > *')];
    return Math.ceil(parts.reduce((sum, part) => sum + part.offsetHeight, 0) / ROW);
  });
  for (const [place, each] of tiles.entries())
    each.style.setProperty('--rows', String(Math.min(most, rows[place] ?? 0)));
}
