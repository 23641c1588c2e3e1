// How a reader arranges the board of a Second Layer: rules without a page. It is kept with the reader's account, or else
// on this device.
import { fieldsOf, isRecord } from '../is-record.ts';
import type { LayerLayout, LayerModule, TileSize } from './layer-contents.ts';
import { MODULES } from './second-layer.ts';

const DEFAULT: LayerLayout = { order: ['posts', 'images', 'videos', 'reviews', 'chat', 'presence'], hidden: [] };
/** How many layouts are kept on the device. */
const KEPT = 100;

/** What was stored as the default of its time becomes today's. */
export function layoutOf(stored: LayerLayout | null | undefined): LayerLayout {
  if (!stored) return DEFAULT;
  return String(stored.order) === String(MODULES) ? { ...stored, order: DEFAULT.order } : stored;
}

export const isModule = (value: unknown): value is LayerModule => MODULES.includes(value as LayerModule);

/** The modules that the board shows, in its order. */
export const shownIn = ({ order, hidden, focus }: LayerLayout): LayerModule[] =>
  order.filter((module) => (focus ? module === focus : !hidden.includes(module)));

/** The layout with a module in the place of another one; nothing when that changes nothing. */
export function moved(layout: LayerLayout, module: LayerModule, to: LayerModule | undefined): LayerLayout | undefined {
  const place = layout.order.indexOf(to as LayerModule);
  if (place < 0 || to === module || !layout.order.includes(module)) return undefined;
  return { ...layout, order: layout.order.filter((each) => each !== module).toSpliced(place, 0, module) };
}

export const hiding = (layout: LayerLayout, module: LayerModule, hide = true): LayerLayout => ({
  ...layout,
  focus: '',
  hidden: [...layout.hidden.filter((each) => each !== module), ...(hide ? [module] : [])],
});

export function resized(layout: LayerLayout, module: LayerModule, size: TileSize | undefined): LayerLayout {
  const { [module]: _, ...sizes } = layout.sizes ?? {};
  return { ...layout, sizes: size ? { ...sizes, [module]: size } : sizes };
}

const isLayout = (value: unknown): value is LayerLayout =>
  isRecord(value) && [value.order, value.hidden].every((list) => Array.isArray(list) && list.every(isModule));

/** The layouts on this device by layer, the earliest stored first. */
export function deviceLayouts(text: string | undefined): ReadonlyMap<string, LayerLayout> {
  try {
    const stored: unknown = JSON.parse(text || '{}');
    return new Map(Object.entries(fieldsOf(stored)).filter((entry) => isLayout(entry[1])) as never);
  } catch {
    return new Map();
  }
}

/** The new text for the device. Null forgets the layer's layout. */
export function withDeviceLayout(text: string | undefined, layer: string, layout: LayerLayout | null): string {
  const layouts = new Map(deviceLayouts(text));
  if (layout) layouts.set(layer, layout);
  else layouts.delete(layer);
  return JSON.stringify(Object.fromEntries([...layouts].slice(-KEPT)));
}
