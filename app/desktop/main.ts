// The main process: finds its profile, makes sure that it is alone, and starts.
import { readHostMapping } from '../../platform/network/host-mapping.ts';
import { createBox } from '../../platform/shell/box.ts';
import { findBrowser } from '../../platform/shell/find-browser.ts';
import { type Browser, launchBrowser } from '../../platform/shell/launch.ts';
import { openSystem, withDesktop, withoutDesktop } from '../../platform/system/open-system.ts';
import { relaunch } from '../../platform/system/relaunch.ts';
import { keepShortLivedMemorySmall } from '../../platform/system/short-lived-memory.ts';
import { UserError } from '../shared/user-error.ts';
import { asItWas } from './startup/as-it-was.ts';
import { chooseProfile } from './startup/choose-profile.ts';
import { failureReason } from './startup/failure-reason.ts';
import { nativeTranslator, preferredSystemLanguage } from './startup/native-ui-language.ts';
import { type StartOptions, startOptions } from './startup/start-options.ts';
import { recover } from './updates/startup-recovery.ts';
import { likesDark } from './windows/first-paint.ts';

keepShortLivedMemorySmall();

const options = startOptions(process.argv.slice(2));
const desktop = await openSystem();
const systemLanguage = preferredSystemLanguage(desktop);
const t = nativeTranslator(() => systemLanguage);
const showBox = createBox(options.headless);

/** Tells why the app can't start, and ends. */
async function giveUp(title: string, text: string, detail = ''): Promise<never> {
  await showBox({ title, text, detail, buttons: [t('Schließen')] });
  process.exit(1);
}

function tellIfUnseen(): void {
  const isWanted = options.args.includes('--headless');
  if (options.headless && !isWanted) console.log('No screen here: Tivora runs without windows.');
}

/** Starts the browser first: it takes longer to come up than the whole app to be read. */
function launchEarly(dataDir: string, { headless, hidden, debuggingPort }: StartOptions): Browser | undefined {
  try {
    const dark = likesDark(dataDir);
    return launchBrowser({ dataDir, headless, withWindow: !hidden, dark, debuggingPort, mapping: readHostMapping() });
  } catch {
    // The start tries again, and tells what is wrong.
    return undefined;
  }
}

try {
  findBrowser();
} catch (error) {
  // Without a browser, no dialog can be shown either.
  console.error(t.any(error instanceof Error ? error.message : error));
  process.exit(1);
}

/** An installer wants no app: this start ends the one that runs, and itself. */
const onlyEnds = options.args.includes('--quit-for-update');

const profile = await chooseProfile(desktop, options);
if (onlyEnds && profile.kind !== 'profile') process.exit(0);
if (profile.kind === 'failed') await giveUp(t('Tivora · Profilübernahme'), t.any(profile.reason));
else if (profile.kind === 'repair') {
  tellIfUnseen();
  const { repairProfile } = await import('./startup/repair-profile.ts');
  await repairProfile({ system: desktop, options, systemLanguage, t, reason: profile.reason }).catch((error) => {
    console.error(error instanceof UserError ? t.any(error.message) : error);
    return giveUp(
      t('Tivora · Profil reparieren'),
      t('Der Reparaturassistent konnte nicht geöffnet werden. Vorhandene Profile wurden nicht verändert.'),
      // Anyone who asked for the repair knows why.
      options.repairProfile ? '' : t.any(profile.reason),
    );
  });
} else {
  const { dataDir, preview } = profile;
  const system = (options.headless ? withoutDesktop : withDesktop)(desktop, dataDir);
  // Other starts may call before this one has got far enough to react.
  const early: (readonly string[])[] = [];
  let receive = (args: readonly string[]): unknown => early.push(args);
  const isFirstInstance = await system
    .firstInstance(dataDir, options.args, (args) => receive(args))
    .catch(async (error) => {
      // The profile folder can't be used, for instance because its network drive is away.
      const reason = failureReason(error, dataDir, t);
      console.error(reason || error);
      if (onlyEnds) process.exit(0);
      await recover({ showBox, t, args: options.args, reason, relaunch, exit: (code) => process.exit(code) });
    });
  if (onlyEnds) process.exit(0);
  if (!isFirstInstance) {
    console.log(t('Tivora läuft schon.'));
    process.exit(0);
  }
  tellIfUnseen();
  const onSecondStart = (react: typeof receive) => {
    receive = react;
    early.splice(0).forEach(react);
  };
  const finalOptions = asItWas(options, dataDir);
  const browser = launchEarly(dataDir, finalOptions);
  // The answer is there by the time that the settings are read, unless somebody has to open their keyring first.
  void system.secrets.look?.();
  const { start } = await import('./startup/start.ts');
  await start({ options: finalOptions, system, systemLanguage, dataDir, preview, showBox, browser, onSecondStart });
}
