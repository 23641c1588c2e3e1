/**
 * Node's own HTTP module. Whoever imports it by its name reads Node's WebSocket along, which nobody here uses: that takes
 * 14 MB and a tenth of a second, at every start.
 */
export const http = process.getBuiltinModule('node:http');
