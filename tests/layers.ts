// What stands in Second Layers, and who is there, where a test isn't about how it came about.
import type { LayerPreferences, PresenceReport } from '../app/shared/layers/layer-actions.ts';
import { mediaTypeOf } from '../app/shared/layers/media-type.ts';
import { layerFor } from '../app/shared/layers/second-layer.ts';
import type { NewContent } from '../product-server/layers/contents.ts';
import type { ProductServer } from '../product-server/server.ts';

/** One pixel. */
export const GIF = Buffer.from('474946383961010001000000002c000000000100010000', 'hex');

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
  const report: PresenceReport = {
    device: id,
    activity: [{ layer, place: 'layer' }],
    chatOnline: true,
    website: [layer],
    layer: [layer],
  };
  server.layers.presence.report(id, report, false);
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

/** Publishes a picture or a film there. Its record may say that it is larger than it is. */
export function layMedia(
  server: Server,
  account: { readonly id: string },
  url: string,
  bytes: Uint8Array,
  content: Partial<NewContent> = {},
  size = bytes.length,
): Promise<{ readonly content: string; readonly file: string }> {
  const mime = mediaTypeOf(bytes);
  if (!mime) throw new Error('No Second Layer takes such a file');
  const { files } = server.layers;
  return files.store(async (id, file) => {
    await file.writeFile(bytes);
    const type = mime.startsWith('image/') ? 'image' : 'video';
    const published = layContent(server, account, url, { type, title: 'Ein Bild', body: '', ...content });
    const rest = { owner: account.id, request: null, draft: null, name: 'Bild', width: null, height: null };
    files.add({ ...rest, id, content: published, mime, size });
    return { content: published, file: id };
  });
}
