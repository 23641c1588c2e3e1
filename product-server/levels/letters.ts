import type { LevelMark } from '../../app/shared/levels/levels.ts';
import type { Letter } from '../mail.ts';

export const levelLetter = (
  { email, username }: { readonly email: string; readonly username: string },
  { level, name }: LevelMark,
): Letter => ({
  to: email,
  subject: `Stufe ${level} · ${name}`,
  text: `Glückwunsch, ${username}: Du bist jetzt auf Stufe ${level}, ${name}.

Danke, dass du Tivora mit deinen Ideen und Begegnungen bereicherst. Deine Auszeichnungen und neuen Möglichkeiten warten in deinem Profil.

Du möchtest solche Mails nicht mehr? In deinem Profil unter „Auszeichnungen & Stufen“ schaltest du sie aus.`,
});
