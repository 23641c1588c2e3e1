// Tiles that the user makes larger or smaller, on a grid of twelve columns. `attachTile` gives what shows another size.

import { t } from '../texts.ts';
import { failureText } from './failure.ts';
import { boxOf, pointerAt } from './lengths.ts';
import { toast } from './toast.ts';

export interface TileSize {
  readonly span: number;
  readonly height: number;
}

const COLUMNS = 12;
const SPAN = [3, COLUMNS] as const;
const HEIGHT = [220, 1600] as const;
const DEFAULT_SPAN = 6;
const HEIGHT_STEP = 40;
/** The height of the grid's rows, in pixels. */
export const ROW = 8;
/** A pull over fewer pixels is a click with an unsteady hand. */
const DRAG = 5;

const within = (value: number, [least, most]: readonly [number, number]) =>
  Math.max(least, Math.min(most, Math.round(value)));

const fitTile = ({ span, height }: TileSize): TileSize => ({
  span: within(span, SPAN),
  height: within(height, HEIGHT),
});

/** A size of fractions or other nonsense counts as none. */
const tileSize = (size: unknown): TileSize | undefined => {
  const { span, height } = (size ?? {}) as Partial<TileSize>;
  return Number.isInteger(span) && Number.isInteger(height) ? fitTile({ span, height } as TileSize) : undefined;
};

const STEPS: Readonly<Record<string, TileSize>> = {
  ArrowRight: { span: 1, height: 0 },
  ArrowLeft: { span: -1, height: 0 },
  ArrowDown: { span: 0, height: HEIGHT_STEP },
  ArrowUp: { span: 0, height: -HEIGHT_STEP },
};

const stepTile = ({ span, height }: TileSize, key: string): TileSize | undefined => {
  const step = STEPS[key];
  return step && fitTile({ span: span + step.span, height: height + step.height });
};

function show(tile: HTMLElement, size: TileSize | undefined): void {
  tile.style.setProperty('--tile-span', String(size?.span ?? DEFAULT_SPAN));
  if (size) {
    tile.style.setProperty('--tile-height', `${size.height}px`);
    tile.style.setProperty('--tile-rows', String(Math.round(size.height / ROW)));
  } else {
    tile.style.removeProperty('--tile-height');
    tile.style.removeProperty('--tile-rows');
  }
}

export function attachTile(
  tile: HTMLElement,
  size: unknown,
  save: (next: TileSize | undefined) => Promise<unknown>,
): (size: unknown) => void {
  let start = tileSize(size);
  let saving = false;
  let drag: { x: number; y: number; width: number; height: number; grid: number; next?: TileSize } | undefined;

  const grip = document.createElement('button');
  grip.type = 'button';
  grip.className = 'tile-grip';
  grip.textContent = '◢';
  grip.title = t('Kachelgröße ändern: ziehen oder Pfeiltasten. Doppelklick setzt diese Größe zurück.');
  grip.ariaLabel = grip.title;
  show(tile, start);
  tile.append(grip);

  async function commit(next: TileSize | undefined): Promise<void> {
    if (saving) return;
    saving = true;
    try {
      await save(next);
    } catch (error) {
      show(tile, start);
      toast(failureText(error, t('Größe konnte nicht gespeichert werden.')), { tone: 'bad' });
    }
    saving = false;
  }
  function cancel(): void {
    if (drag) show(tile, start);
    drag = undefined;
  }

  grip.addEventListener('pointerdown', (event) => {
    if (event.button !== 0 || saving) return;
    event.preventDefault();
    grip.focus();
    const { width, height } = boxOf(tile);
    const grid = tile.parentElement ? boxOf(tile.parentElement).width : width;
    drag = { ...pointerAt(event), width, height, grid };
    grip.setPointerCapture(event.pointerId);
  });
  grip.addEventListener('pointermove', (event) => {
    if (!drag) return;
    const { x, y } = pointerAt(event);
    const [right, down] = [x - drag.x, y - drag.y];
    if (!drag.next && Math.abs(right) + Math.abs(down) < DRAG) return;
    drag.next = fitTile({ span: ((drag.width + right) / drag.grid) * COLUMNS, height: drag.height + down });
    show(tile, drag.next);
  });
  grip.addEventListener('pointerup', () => {
    const next = drag?.next;
    drag = undefined;
    if (next) void commit(next);
  });
  grip.addEventListener('pointercancel', cancel);
  grip.addEventListener('lostpointercapture', cancel);
  grip.addEventListener('keydown', (event) => {
    if (event.key === 'Escape') return cancel();
    const current = { span: DEFAULT_SPAN, height: boxOf(tile).height };
    const next = stepTile(start ?? fitTile(current), event.key);
    if (!next) return;
    event.preventDefault();
    if (!saving) void commit(next);
  });
  grip.addEventListener('dblclick', (event) => {
    event.preventDefault();
    cancel();
    void commit(undefined);
  });
  return (next) => {
    start = tileSize(next);
    if (!drag) show(tile, start);
  };
}
