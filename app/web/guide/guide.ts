// What the guide's pages have beyond their text, where scripts run: size and design as its reader likes them, and the help.
import { TivoraAppI18n } from '../../desktop/ui/i18n/runtime.ts';
import { openContentScale } from '../../shared/page/display/content-scale.ts';
import { openDesignTheme } from '../../shared/page/display/design-theme.ts';
import { closeByBackdrop } from '../../shared/page/kit/dismissal.ts';
import { startHelp } from '../help.ts';

// Each language has its own page.
const { lang } = document.documentElement;
TivoraAppI18n.start({ getItem: () => lang, setItem: async () => ({ ok: false }) });
document.getElementById('display')?.append(openContentScale('site') ?? '', openDesignTheme('site'));
closeByBackdrop();
startHelp();
