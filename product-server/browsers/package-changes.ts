// What has changed between two packages of the extension, as its users and the stores' reviewers want to know it.
import { fill, inEachLanguage, LANGUAGE_NAMES, LANGUAGES, type Language } from '../../app/shared/texts/language.ts';
import { DESCRIPTION, NAME, type PackageContents } from './package-contents.ts';

type Words = Readonly<Record<Language, string>>;

const LISTS = {
  permissions: {
    more: {
      de: 'Neue Berechtigungen: {list}',
      en: 'New permissions: {list}',
      es: 'Permisos nuevos: {list}',
      fr: 'Nouvelles autorisations : {list}',
    },
    less: {
      de: 'Nicht mehr nötige Berechtigungen: {list}',
      en: 'Permissions no longer needed: {list}',
      es: 'Permisos que ya no hacen falta: {list}',
      fr: 'Autorisations devenues inutiles : {list}',
    },
  },
  sites: {
    more: {
      de: 'Neuer Zugriff auf: {list}',
      en: 'New access to: {list}',
      es: 'Nuevo acceso a: {list}',
      fr: 'Nouvel accès à : {list}',
    },
    less: {
      de: 'Kein Zugriff mehr auf: {list}',
      en: 'No more access to: {list}',
      es: 'Ya sin acceso a: {list}',
      fr: 'Plus d’accès à : {list}',
    },
  },
  data: {
    more: {
      de: 'Neu übermittelte Daten: {list}',
      en: 'Data newly sent: {list}',
      es: 'Datos que ahora se envían: {list}',
      fr: 'Données désormais transmises : {list}',
    },
    less: {
      de: 'Nicht mehr übermittelte Daten: {list}',
      en: 'Data no longer sent: {list}',
      es: 'Datos que ya no se envían: {list}',
      fr: 'Données qui ne sont plus transmises : {list}',
    },
  },
  languages: {
    more: {
      de: 'Neue Sprachen: {list}',
      en: 'New languages: {list}',
      es: 'Idiomas nuevos: {list}',
      fr: 'Nouvelles langues : {list}',
    },
    less: {
      de: 'Entfallene Sprachen: {list}',
      en: 'Languages removed: {list}',
      es: 'Idiomas retirados: {list}',
      fr: 'Langues supprimées : {list}',
    },
  },
} satisfies Readonly<Record<string, Readonly<Record<'more' | 'less', Words>>>>;

const BROWSER: Words = {
  de: 'Läuft ab Browserversion {now} statt {before}',
  en: 'Runs from browser version {now} instead of {before}',
  es: 'Funciona desde la versión {now} del navegador, antes {before}',
  fr: 'Fonctionne à partir de la version {now} du navigateur au lieu de {before}',
};
const NEW_NAME: Words = {
  de: 'Neuer Name: {text}',
  en: 'New name: {text}',
  es: 'Nuevo nombre: {text}',
  fr: 'Nouveau nom : {text}',
};
const NEW_DESCRIPTION: Words = {
  de: 'Neue Beschreibung: {text}',
  en: 'New description: {text}',
  es: 'Nueva descripción: {text}',
  fr: 'Nouvelle description : {text}',
};
const TEXTS: Words = {
  de: 'Geänderte Texte der Oberfläche: {count}',
  en: 'Texts changed in the interface: {count}',
  es: 'Textos modificados en la interfaz: {count}',
  fr: 'Textes modifiés dans l’interface : {count}',
};
const SAME: Words = {
  de: 'Berechtigungen, Beschreibung und Sprachen sind unverändert.',
  en: 'Permissions, description and languages are unchanged.',
  es: 'Los permisos, la descripción y los idiomas no han cambiado.',
  fr: 'Les autorisations, la description et les langues sont inchangées.',
};

const listsOf = ({ permissions, sites, data, texts }: PackageContents) => ({
  permissions,
  sites,
  data,
  languages: Object.keys(texts).map((code) => LANGUAGE_NAMES[code as Language] ?? code),
});

function changesIn(language: Language, before: PackageContents, after: PackageContents): string[] {
  const [old, fresh] = [listsOf(before), listsOf(after)];
  const listed = (words: Words, from: readonly string[], without: readonly string[]) => {
    const list = from.filter((each) => !without.includes(each)).join(', ');
    return list ? [fill(words[language], { list })] : [];
  };
  const lists = (Object.keys(LISTS) as (keyof typeof LISTS)[]).flatMap((kind) => [
    ...listed(LISTS[kind].more, fresh[kind], old[kind]),
    ...listed(LISTS[kind].less, old[kind], fresh[kind]),
  ]);
  const [were, are] = [before.texts[language] ?? {}, after.texts[language] ?? {}];
  const changed = Object.keys({ ...were, ...are }).filter((key) => were[key] !== are[key]);
  const lineIfChanged = (words: Words, key: string) =>
    changed.includes(key) && are[key] ? [fill(words[language], { text: are[key] })] : [];
  const count = changed.filter((key) => ![NAME, DESCRIPTION].includes(key)).length;
  const lines = [
    ...lists,
    ...(before.browser === after.browser
      ? []
      : [fill(BROWSER[language], { now: after.browser || '—', before: before.browser || '—' })]),
    ...lineIfChanged(NEW_NAME, NAME),
    ...lineIfChanged(NEW_DESCRIPTION, DESCRIPTION),
    ...(count > 0 ? [fill(TEXTS[language], { count })] : []),
  ];
  return lines.length > 0 ? lines : [SAME[language]];
}

export const changesBetween = (
  before: PackageContents,
  now: PackageContents,
): Readonly<Record<Language, readonly string[]>> => inEachLanguage((language) => changesIn(language, before, now));

export const speaksAll = ({ texts }: PackageContents): boolean =>
  LANGUAGES.every((language) => texts[language]?.[NAME] && texts[language][DESCRIPTION]);
