// The facts about device and app that may go along with feedback: these, and nothing else.
import { fieldsOf, itemsOf } from '../is-record.ts';

const TEXTS = [
  'client',
  'os',
  'osVersion',
  'architecture',
  'browser',
  'browserVersion',
  'appVersion',
  'designVersion',
  'language',
  'theme',
  'connection',
  'pluginConnection',
] as const;
const NUMBERS = ['width', 'height', 'screenWidth', 'screenHeight', 'pixelRatio', 'scale'] as const;

const TEXT_LENGTH = 120;
const LARGEST = 32_768;
const PLUGINS = 12;
const PLUGIN_LENGTH = 40;

export type FeedbackDiagnostics = { readonly schema: 1 } & {
  readonly [Name in (typeof TEXTS)[number]]?: string;
} & { readonly [Name in (typeof NUMBERS)[number]]?: number } & {
  readonly plugins: readonly { readonly browser: string; readonly version: string }[];
};

/** What isn't a word or a number may refuse to become a text. */
const short = (value: unknown) =>
  (typeof value === 'string' || typeof value === 'number' ? String(value || '') : '').slice(0, PLUGIN_LENGTH);
const isMeasure = (value: unknown) => typeof value === 'number' && value >= 0 && value <= LARGEST;

export function diagnostics(input?: unknown): FeedbackDiagnostics {
  const fields = fieldsOf(input);
  const texts = TEXTS.flatMap((name) => {
    const value = fields[name];
    return typeof value === 'string' ? [[name, value.replace(/[\u0000-\u001f\u007f]/g, '').slice(0, TEXT_LENGTH)]] : [];
  });
  const numbers = NUMBERS.flatMap((name) => (isMeasure(fields[name]) ? [[name, fields[name]]] : []));
  const plugins = itemsOf(fields.plugins)
    .slice(0, PLUGINS)
    .map((plugin: unknown) => {
      const { browser, version } = fieldsOf(plugin);
      return { browser: short(browser), version: short(version) };
    });
  return { schema: 1, ...Object.fromEntries([...texts, ...numbers]), plugins };
}
