// Changes what stands there already. What another device has written since is refused once, and anyone who sends their
// words again then has decided.
//   const change = changeSince(versionOf(body));
//   await change((since) => askServer('comment-edit', { id, body, ...since }));
import { CHANGED_ELSEWHERE } from '../../../shared/changed-elsewhere.ts';
import { UserError } from '../../../shared/user-error.ts';

interface Since {
  readonly since?: string;
}
export type ChangeSince = <Sent>(send: (since: Since) => Promise<Sent>) => Promise<Sent>;

export const isChangedElsewhere = (error: unknown): boolean =>
  error instanceof UserError && error.message === CHANGED_ELSEWHERE;

/** Saves once more if another device was faster: `save` merges with what stands there, so nobody has to be asked. */
export async function mergedAnew<Sent>(save: () => Promise<Sent>): Promise<Sent> {
  try {
    return await save();
  } catch (error) {
    if (!isChangedElsewhere(error)) throw error;
    return save();
  }
}

/** `version`: what its author had in view when the form opened. */
export function changeSince(version: string): ChangeSince {
  let since: Since = { since: version };
  return async (send) => {
    try {
      return await send(since);
    } catch (error) {
      if (isChangedElsewhere(error)) since = {};
      throw error;
    }
  };
}
