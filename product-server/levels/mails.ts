import type { LevelMark } from '../../app/shared/levels/levels.ts';
import { catalogue } from '../../app/shared/texts/catalog.ts';
import { type Language, translate } from '../../app/shared/texts/language.ts';
import type { Text } from '../../app/shared/texts/sources.ts';
import { type MailTexts, mailText, type OutgoingMail } from '../mail.ts';

const WORDS: MailTexts = {
  de: [
    '{reached}',
    `Glückwunsch, {username}! Du hast es geschafft: {reached}.

Danke, dass du Tivora mit deinen Ideen und Begegnungen bereicherst. Deine Auszeichnungen und neuen Möglichkeiten warten in deinem Profil.

Du möchtest solche E-Mails nicht mehr? In deinem Profil unter „{place}“ schaltest du sie aus.`,
  ],
  en: [
    '{reached}',
    `Congratulations, {username}! You’ve made it: {reached}.

Thank you for enriching Tivora with your ideas and encounters. Your awards and new possibilities are waiting in your profile.

You’d rather not get such emails? Switch them off in your profile, under “{place}”.`,
  ],
  es: [
    '{reached}',
    `¡Enhorabuena, {username}! Lo has conseguido: {reached}.

Gracias por enriquecer Tivora con tus ideas y encuentros. Tus distinciones y nuevas posibilidades te esperan en tu perfil.

¿Prefieres no recibir estos correos? Desactívalos en tu perfil, en «{place}».`,
  ],
  fr: [
    '{reached}',
    `Félicitations, {username} ! Tu as réussi : {reached}.

Merci d’enrichir Tivora de tes idées et de tes rencontres. Tes distinctions et tes nouvelles possibilités t’attendent dans ton profil.

Tu préfères ne plus recevoir ces e-mails ? Désactive-les dans ton profil, sous « {place} ».`,
  ],
};

export function levelMail(
  { email, username }: { readonly email: string; readonly username: string },
  { level, name }: LevelMark,
  language: Language,
): OutgoingMail {
  const say = (text: string, values?: object) => translate(text, language, catalogue, { ...values });
  const reached = say('Stufe {level} · {name}' satisfies Text, { level, name: say(name) });
  const place = say('Auszeichnungen & Stufen' satisfies Text);
  return { to: email, ...mailText(WORDS, language, { username, reached, place }) };
}
