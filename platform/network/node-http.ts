/**
 * Node's own HTTP module. An `import` of it would load Node's WebSocket as well, which nobody here uses: that takes up
 * to 14 MB, and 30 ms of every start.
 */
export const http = process.getBuiltinModule('node:http');
