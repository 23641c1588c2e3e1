// What features bring whose area isn't there yet: until then, their requests answer that nothing was done, and their
// state is empty. Whoever builds one takes its lines away here.
import { laterHandlers } from '../windows/handlers.ts';

export const laterRequests = laterHandlers([
  // The Control Room
  'control-room',
]);
