// What a page is called for everybody. Somebody's tab tells it, and sites greet people there, and count their messages.
import type { PersonalData } from '../../app/shared/account/account-record.ts';
import { fullName } from '../../app/shared/account/full-name.ts';
import { sorted } from '../text-functions.ts';

/** As in "(3) Forum", "[2] Forum" or "(99+) Forum". */
const COUNTER = /^[([](\d{1,3}|\d+\+)[)\]]\s+/;
/** In "(500) Days of Summer", the number belongs to the title, and then stands in the address, too. */
const withoutCounter = (title: string, url: string) =>
  title.replace(COUNTER, (counter, number) => (number.length === 3 && url.includes(number) ? counter : ''));

/** Words between single spaces. Sites may write "Mueller" for "Müller". */
const plainWords = (text: string) =>
  sorted(text)
    .replace(/([aou])e/g, '$1')
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim();

/** They are parts of many names, and stand in any title. */
const SMALL_WORDS = new Set('von vom van der den del della dos das los las zum zur ter ten bin'.split(' '));
const SHORT = 2;

type Person = Pick<PersonalData, 'firstName' | 'lastName'>;

function namesPerson(title: string, person: Person): boolean {
  const words = ` ${plainWords(title)} `;
  function isIn(name: string): boolean {
    // Somebody may be called Le or An: such names count only as their owner writes them.
    if (name.length <= SHORT) return title.split(/\P{L}+/u).includes(name);
    const plain = plainWords(name);
    // Also "Miras Konto".
    return plain !== '' && (words.includes(` ${plain} `) || words.includes(` ${plain}s `));
  }
  const whole = fullName(person);
  const parts = whole.split(/[\s-]+/).filter((part) => part.length > SHORT && !SMALL_WORDS.has(part.toLowerCase()));
  return [person.firstName, person.lastName, whole, ...parts].filter(Boolean).some(isIn);
}

/** Gives nothing when the title holds the name of the person whose tab it is: such a page goes by its site's name. */
export const publicTitle = (title: string, url: string, person: Person): string =>
  namesPerson(title, person) ? '' : withoutCounter(title, url);
