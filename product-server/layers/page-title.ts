// What a page is called for everybody. Somebody's tab tells it, and sites greet people there, and count their messages.
import type { PersonalData } from '../../app/shared/account/account-record.ts';
import { fullName } from '../../app/shared/account/full-name.ts';
import { sorted } from '../text-functions.ts';

/** As in "(3) Forum", "[2] Forum", "(99+) Forum", "(1.234) Forum" or "• (2) Forum". */
const COUNTER = /^[^\p{L}\p{N}]*[([](\d{1,3}(?:[.,]\d{3})*|\d+\+)[)\]]\s+/u;
/** In "(500) Days of Summer", the number belongs to the title, and then stands in the address, too. */
const withoutCounter = (title: string, url: string) =>
  title.replace(COUNTER, (counter, number) => (number.length === 3 && url.includes(number) ? counter : ''));

/** Words between single spaces. */
const plainWords = (text: string) =>
  sorted(text)
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim();

/** Sites may write "Mueller" for "Müller", and the other way round. In "neue", no umlaut stands for "eu". */
const spellings = (name: string) => [
  plainWords(name),
  plainWords(name.normalize('NFC').replace(/[äöü]/gi, '$&e')),
  plainWords(name).replace(/(?<![aeiou])([aou])e(?=\p{L})/gu, '$1'),
];

/** They are parts of many names, and stand in any title. */
const SMALL_WORDS = new Set('von vom van der den del della dos das los las zum zur ter ten bin'.split(' '));
const SHORT = 2;
/** Written as one word, "Le An" stands in "clean". */
const SHORT_WHOLE = 5;

type Person = Pick<PersonalData, 'firstName' | 'lastName'>;

function namesPerson(title: string, person: Person): boolean {
  const words = ` ${plainWords(title)} `;
  function isIn(name: string): boolean {
    // Somebody may be called Le or An: such names count only as their owner writes them.
    if (name.length <= SHORT) return title.split(/\P{L}+/u).includes(name);
    // Also "Miras Konto".
    return spellings(name).some(
      (plain) => plain !== '' && (words.includes(` ${plain} `) || words.includes(` ${plain}s `)),
    );
  }
  const whole = fullName(person);
  const parts = whole.split(/[\s-]+/).filter((part) => part.length > SHORT && !SMALL_WORDS.has(part.toLowerCase()));
  // As in "miramuster82". Some languages write no spaces at all: there, the name stands right between other words.
  const isInOneWord = spellings(whole)
    .map((plain) => plain.replaceAll(' ', ''))
    .some((joined) => (joined.length > SHORT_WHOLE || !whole.includes(' ')) && words.includes(joined));
  return isInOneWord || [person.firstName, person.lastName, whole, ...parts].filter(Boolean).some(isIn);
}

/** Gives nothing when the title holds the name of the person whose tab it is: such a page goes by its site's name. */
export const publicTitle = (title: string, url: string, person: Person): string =>
  namesPerson(title, person) ? '' : withoutCounter(title, url);
