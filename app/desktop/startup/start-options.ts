// The words on the command line that this app knows.

export interface StartOptions {
  readonly args: readonly string[];
  readonly links: readonly string[];
  readonly hidden: boolean;
  readonly updated: boolean;
  /** Opened again by the worker of an update that never began. */
  readonly updateFailed: boolean;
  readonly repairProfile: boolean;
  readonly headless: boolean;
  /** When the run before this one ended by a failure, in milliseconds. */
  readonly failedAt: number | undefined;
  /** For tests: the browser's debugging port. */
  readonly debuggingPort: number | undefined;
  /** For tests: where the app listens for browsers; 0 takes any free port. */
  readonly bridgePort: number | undefined;
  /** For tests: where the local relay listens; the chat knows only the usual one. */
  readonly relayPort: number | undefined;
}

export const linksIn = (args: readonly string[]): string[] => args.filter((arg) => arg.startsWith('tivora:'));

/** An update or a failure has started the app again: nobody asked for that, and maybe nobody is there. */
export const startsByItself = ({ failedAt, updated, updateFailed }: StartOptions): boolean =>
  updated || updateFailed || failedAt !== undefined;

/** The arguments for another start: the links of this one were opened long ago. */
export const withoutLinks = ({ args, links }: Pick<StartOptions, 'args' | 'links'>): string[] =>
  args.filter((arg) => !links.includes(arg));

const hasScreen = ({ DISPLAY, WAYLAND_DISPLAY }: NodeJS.ProcessEnv) =>
  process.platform !== 'linux' || Boolean(DISPLAY || WAYLAND_DISPLAY);

/** Behind two dashes stands a link from outside. It may have brought words of its own: they count for nothing. */
function trustedArgs(args: readonly string[]): readonly string[] {
  const dashes = args.indexOf('--');
  return dashes < 0 ? args : [...args.slice(0, dashes), ...linksIn(args.slice(dashes))];
}

export function startOptions(given: readonly string[], environment: NodeJS.ProcessEnv = process.env): StartOptions {
  const args = trustedArgs(given);
  const numberOf = (name: string, digits = 5) => {
    const text = args.find((arg) => arg.startsWith(`--${name}=`))?.slice(name.length + 3);
    return text && text.length <= digits && /^\d+$/.test(text) ? Number(text) : undefined;
  };
  const headless = args.includes('--headless');
  return {
    args,
    links: linksIn(args),
    hidden: args.includes('--hidden'),
    updated: args.includes('--updated'),
    updateFailed: args.includes('--update-failed'),
    repairProfile: args.includes('--repair-profile'),
    headless: headless || !hasScreen(environment),
    failedAt: numberOf('failed-at', 15),
    debuggingPort: numberOf('remote-debugging-port'),
    bridgePort: numberOf('bridge-port'),
    relayPort: numberOf('relay-port'),
  };
}
