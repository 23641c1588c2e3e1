// Which program is at the other end of a connection within this machine.
import koffi from 'koffi';
import { WindowsError } from './native.ts';
import { inspectWindowsProcess } from './processes.ts';

const list = koffi
  .load('iphlpapi.dll')
  .func(
    'uint32 __stdcall GetExtendedTcpTable(void *table, _Inout_ uint32 *size, int sorted, uint32 family, int kind, uint32 rest)',
  );
const IPV4 = 2;
const WITH_PROCESS = 5;
const TOO_SMALL = 122;
const ROW = 24;
const CONNECTED = 5;
const LOOPBACK = 0x7f000001;

/** The file name of the program, such as "chrome.exe". */
export function programBehind(itsPort: number, ourPort: number): string | undefined {
  const table = readTable();
  for (let row = 4; row < 4 + table.readUInt32LE(0) * ROW; row += ROW) {
    // Addresses and ports stand as they travel, the other numbers as Windows writes them.
    const isIt =
      table.readUInt32LE(row) === CONNECTED &&
      table.readUInt32BE(row + 4) === LOOPBACK &&
      table.readUInt16BE(row + 8) === itsPort &&
      table.readUInt16BE(row + 16) === ourPort;
    if (!isIt) continue;
    const program = inspectWindowsProcess(table.readUInt32LE(row + 20));
    return program.state === 'absent' ? undefined : program.image.split('\\').at(-1);
  }
  return undefined;
}

function readTable(): Buffer {
  // Connections come and go between the question for the size and the one for the list.
  for (let size = 16_384; size < 1 << 26; size *= 2) {
    const table = Buffer.alloc(size);
    const code = list(table, [size], 0, IPV4, WITH_PROCESS, 0);
    if (code === 0) return table;
    if (code !== TOO_SMALL) throw new WindowsError('GetExtendedTcpTable', code);
  }
  throw new WindowsError('GetExtendedTcpTable', TOO_SMALL);
}
