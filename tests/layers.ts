// What stands in Second Layers, and who is there, where a test isn't about how it came about.
import type { LayerPreferences } from '../app/shared/layers/layer-actions.ts';
import { layerFor } from '../app/shared/layers/second-layer.ts';
import type { NewContent } from '../product-server/layers/contents.ts';
import type { ProductServer } from '../product-server/server.ts';

type Server = Pick<ProductServer, 'layers'>;

/** Opens the page's Second Layer, and gives its id. */
export function layLayer({ layers }: Server, url: string): string {
  const identity = layerFor(url);
  if (!identity) throw new Error(`${url} has no Second Layer`);
  return layers.pages.open(identity).id;
}

/** The account is in the page's Second Layer for half a minute, as if with an app of its own. */
export function layPresence(
  server: Server,
  { id }: { readonly id: string },
  url: string,
  preferences: Partial<LayerPreferences> = {},
): void {
  const layer = layLayer(server, url);
  server.layers.preferences.change(id, preferences);
  const report = {
    device: id,
    activity: [{ layer, place: 'layer' }],
    chatOnline: true,
    website: [layer],
    layer: [layer],
  };
  server.layers.presence.report(id, report as never, false);
}

/** Publishes something there, in the name of the account. */
export const layContent = (
  server: Server,
  { id }: { readonly id: string },
  url: string,
  content: Partial<NewContent> = {},
  pageTitle?: string,
): string =>
  server.layers.contents.publish(
    { type: 'post', title: 'Ein Beitrag', body: 'Ein Text', ...content, layer: layLayer(server, url), author: id },
    pageTitle,
  );
