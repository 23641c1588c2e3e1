import { UserError } from '../../../app/shared/user-error.ts';

/** One argument of a Windows command line, written so that the program gets exactly this text back. */
export function quote(argument: unknown): string {
  if (typeof argument !== 'string' || !argument || /[\u0000-\u001f]/.test(argument)) {
    throw new UserError('Ungültiger Programmstartpfad.');
  }
  const escaped = argument.replace(/(\\*)"/g, '$1$1\\"').replace(/(\\+)$/, '$1$1');
  return `"${escaped}"`;
}
