// The bar of this window, for everything on the page that opens a website or closes a pane. Other windows have none.
import type { AddressBar } from '../website/address-bar.ts';

let bar: AddressBar | undefined;

export const addressBar = (): AddressBar | undefined => bar;
export function useAddressBar(created: AddressBar): void {
  bar = created;
}
