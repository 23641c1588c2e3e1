// How long something stays and who sees it, where several things share the words.
import type { InAll } from './about-words.ts';

export const WITH_ACCOUNT: InAll = {
  de: 'bis dein Konto endet',
  en: 'until your account ends',
  es: 'hasta que termine tu cuenta',
  fr: 'jusqu’à la fin de ton compte',
};
export const FOR_EVER: InAll = {
  de: 'ohne Ende, auch nach deinem Konto',
  en: 'without end, also after your account',
  es: 'sin límite, también después de tu cuenta',
  fr: 'sans limite, même après ton compte',
};
export const YOU_AND_OPERATORS: InAll = {
  de: 'du und die Betreiber',
  en: 'you and the operators',
  es: 'tú y los responsables',
  fr: 'toi et les exploitants',
};
export const OPERATORS: InAll = {
  de: 'die Betreiber',
  en: 'the operators',
  es: 'los responsables',
  fr: 'les exploitants',
};
