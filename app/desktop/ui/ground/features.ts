// Features that load when somebody first asks for them.

import { t } from '../../../page/texts.ts';
import { UserError } from '../../../shared/user-error.ts';

interface Feature {
  open(...given: unknown[]): unknown;
}

const FEATURES: Readonly<Record<string, { readonly script: string; readonly global: string }>> = {
  feedback: { script: 'feedback.js', global: 'TivoraFeedback' },
  assistant: { script: 'help-assistant.js', global: 'TivoraHelpAssistant' },
};

const loading = new Map<string, Promise<Feature>>();
let attempts = 0;

const loaded = (global: string): Feature | undefined => {
  const feature = (globalThis as unknown as Record<string, Feature | undefined>)[global];
  return typeof feature?.open === 'function' ? feature : undefined;
};

export async function loadFeature(name: string): Promise<Feature> {
  const known = Object.hasOwn(FEATURES, name) ? FEATURES[name] : undefined;
  if (!known) throw UserError.of(t('Unbekannte App-Funktion.'));
  const { script, global } = known;
  const there = loaded(global);
  if (there) return there;
  const running = loading.get(name) ?? start();
  loading.set(name, running);
  return running;

  async function start(): Promise<Feature> {
    try {
      // A module that failed once stays failed under its address, so each attempt has its own. The script lies beside
      // the page, wherever the build puts this module.
      await import(new URL(`${script}?${attempts++}`, document.baseURI).href).catch(() => {});
      const feature = loaded(global);
      if (!feature) throw UserError.of(t('Diese Funktion konnte nicht geladen werden. Bitte klicke erneut.'));
      return feature;
    } finally {
      loading.delete(name);
    }
  }
}
