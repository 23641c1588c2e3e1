import type { App } from '../startup/app.ts';
import type { HandlersOf } from '../windows/handlers.ts';
import { forwardUsage } from './forward-usage.ts';

export function openUsage({ config, fetch }: App): { readonly requests: HandlersOf<'usage'> } {
  return { requests: forwardUsage(config, fetch) };
}
