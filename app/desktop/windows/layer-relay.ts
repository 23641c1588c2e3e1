// The embedded Second Layer frame can't reach the gate: the main window passes its requests on.
import type { AppState } from '../../shared/app-state.ts';
import { isRecord } from '../../shared/is-record.ts';
import { LAYER_REQUESTS, type RequestName } from '../../shared/requests.ts';
import { UserError } from '../../shared/user-error.ts';
import type { CallHandler } from './gate.ts';
import { failure, type HandlersOf, unchecked } from './handlers.ts';

export function createLayerRelay(
  call: CallHandler,
  state: (key: 'embedded') => AppState,
  layerOpen: () => boolean,
): HandlersOf<'layer-surface'> {
  return {
    'layer-surface': unchecked((request) => {
      const action = isRecord(request) ? request.action : undefined;
      const name = LAYER_REQUESTS.find((known): known is RequestName => known === action);
      if (!name || !isRecord(request)) return { ok: false };
      if (name === 'state') return state('embedded');
      // Words that were typed in a layer that has just been closed may still be on their way.
      if (!layerOpen() && name !== 'save-draft')
        return failure(new UserError('Bitte zuerst einen Second Layer öffnen.'));
      return call(name, request.value, 'embedded');
    }),
  };
}
