// What the tests need to get on with Wine: Node loads this first, in each of its threads.
import net from 'node:net';
import koffi from 'koffi';

// Wine lacks one socket option, and without this every request would fail for it.
net.Socket.prototype.setKeepAlive = function setKeepAlive() {
  return this;
};

// Since version 10, Wine reads a little more of the stack than a call has put there. koffi's own stack ends with a page that
// nobody may read, and Node stands still over that error: so this page becomes an ordinary one.
const kernel32 = koffi.load('kernel32.dll');
const stackLimits = kernel32.func(
  'void __stdcall GetCurrentThreadStackLimits(_Out_ uintptr *low, _Out_ uintptr *high)',
);
const allocate = kernel32.func('uintptr __stdcall VirtualAlloc(uintptr at, uintptr size, uint32 how, uint32 access)');
const COMMIT = 0x1000;
const READ_WRITE = 4;
const end = [0];
stackLimits([0], end);
allocate(end[0], 4096, COMMIT, READ_WRITE);
