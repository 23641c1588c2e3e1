/**
 * Node's own HTTP module. Whoever imports it by its name reads Node's WebSocket along, which nobody here uses: that takes
 * up to 14 MB, and 30 ms of every start.
 */
export const http = process.getBuiltinModule('node:http');
