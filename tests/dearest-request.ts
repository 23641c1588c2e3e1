// The dearest request that an action allows: as many and as long values as its fields may have.
import { type GenericSchema, safeParse } from 'valibot';

/** What schemas tell of themselves, whatever their kind. */
interface Told {
  readonly type: string;
  readonly entries?: Readonly<Record<string, GenericSchema>>;
  readonly item?: GenericSchema;
  readonly key?: GenericSchema | string;
  readonly value?: GenericSchema;
  readonly wrapped?: GenericSchema;
  readonly options?: readonly unknown[];
  readonly literal?: unknown;
  /** The schema itself, and the rules for its values. */
  readonly pipe?: readonly Rule[];
}
interface Rule {
  readonly type: string;
  readonly requirement?: unknown;
  readonly pipe?: readonly Rule[];
}

const rulesOf = ({ pipe = [] }: Pick<Rule, 'pipe'>): readonly Rule[] =>
  pipe.flatMap((rule, place) => (place === 0 && rule.pipe ? rulesOf(rule) : rule));

const LENGTHS = [40_000, 20_000, 10_000, 5000, 2000, 1000, 500, 200, 100, 60, 40, 30, 20, 12, 6, 2, 1];
const words = 'Schöne rote Schuhe, <b>ganz</b> neu: http://shop.example/?a=1&b=2\n';
const TEXTS = [
  ...LENGTHS.map((length) => words.repeat(length / words.length + 1).slice(0, length)),
  ...LENGTHS.map((length) => `https://shop.example/${'schuhe/'.repeat(length / 7)}`),
  ...[128, 64, 48, 32].map((length) => '0123456789abcdef'.repeat(8).slice(0, length)),
  ...['mira@post.example', '1990-05-23', '2026-05', '123456', 'DE', 'de', ''],
];
const NUMBERS = [Number.MAX_SAFE_INTEGER, 1e9, 1e6, 1000, 100, 50, 10, 5, 1, 0];

/** Apps send no longer requests. */
const ROOM = 130_000;

/** `unlimited` hears of each list that has no length, by the way to it. */
export function dearest(schema: GenericSchema, unlimited: (path: string) => void = () => {}): unknown {
  for (let room = ROOM; ; room /= 2) {
    const value = fill(schema, room, room === ROOM ? unlimited : () => {}, '');
    if ((JSON.stringify(value)?.length ?? 0) <= ROOM) return value;
  }
}

function fill(schema: GenericSchema, room: number, unlimited: (path: string) => void, path: string): unknown {
  const told = schema as unknown as Told;
  const inside = (inner: GenericSchema, name: string) => fill(inner, room / 2, unlimited, `${path}${name}`);
  function longest(item: unknown): number {
    const limits = rulesOf(told).filter(({ type }) => /^(?:max_length|length|max_entries)$/.test(type));
    if (limits.length === 0) unlimited(path);
    const size = JSON.stringify(item)?.length ?? 1;
    return Math.max(1, Math.min(Math.floor(room / size), ...limits.map(({ requirement }) => Number(requirement))));
  }
  const firstAllowed = (values: readonly unknown[]) =>
    values.find((value) => (typeof value !== 'string' || value.length <= room) && safeParse(schema, value).success);
  switch (told.type) {
    case 'object':
    case 'loose_object':
    case 'strict_object':
      return Object.fromEntries(
        Object.entries(told.entries ?? {}).map(([name, field]) => [name, inside(field, path ? `.${name}` : name)]),
      );
    case 'array': {
      const item = told.item && inside(told.item, '[]');
      return Array(longest(item)).fill(item);
    }
    case 'record': {
      const value = told.value && inside(told.value, '{}');
      return Object.fromEntries(Array.from({ length: longest(value) }, (_, number) => [`${number}`, value]));
    }
    case 'union':
    case 'variant': {
      // The last one often has the most fields, and all of them are looked at.
      const options = (told.options ?? []).map((option) => inside(option as GenericSchema, ''));
      return options.toSorted((a, b) => (JSON.stringify(a)?.length ?? 0) - (JSON.stringify(b)?.length ?? 0)).at(-1);
    }
    case 'picklist':
      return told.options?.at(-1);
    case 'literal':
      return told.literal;
    case 'boolean':
      return true;
    case 'string':
      return firstAllowed(TEXTS);
    case 'number':
      return firstAllowed(NUMBERS);
    default:
      return told.wrapped ? inside(told.wrapped, '') : firstAllowed([...TEXTS, ...NUMBERS, {}, []]);
  }
}
