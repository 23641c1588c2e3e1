// Small files by which a desktop knows a program: to start it at login, or to open links with it.
import { rmSync } from 'node:fs';
import { dirname } from 'node:path';
import { ensureFolder } from '../../files/folders.ts';
import { writeFileSafely } from '../../files/safe-write.ts';

/** Plain words stay plain: simple desktops don't know quotes. */
function quote(argument: string): string {
  if (/^[\w./:=@+-]+$/.test(argument)) return argument;
  // Backslashes are escaped twice: once for the argument, once for the file. A "%" would begin a placeholder there.
  const escaped = argument.replace(/["`$\\]/g, '\\$&').replaceAll('\\', '\\\\');
  return `"${escaped.replaceAll('%', '%%')}"`;
}

export interface DesktopEntry {
  readonly name: string;
  readonly command: readonly string[];
  /** Comes last in the command. The desktop puts what it opens in its place: `%u` becomes the link. */
  readonly placeholder?: string;
  /** Further lines of the file. */
  readonly lines?: readonly string[];
}

export function writeDesktopEntry(file: string, { name, command, placeholder, lines = [] }: DesktopEntry): void {
  const exec = [...command.map(quote), ...(placeholder ? [placeholder] : [])].join(' ');
  const text = ['[Desktop Entry]', 'Type=Application', `Name=${name}`, `Exec=${exec}`, 'Terminal=false', ...lines];
  ensureFolder(dirname(file));
  writeFileSafely(file, `${text.join('\n')}\n`);
}

export const removeDesktopEntry = (file: string): void => rmSync(file, { force: true });
