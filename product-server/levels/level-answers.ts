// What the endpoint answers about levels and first steps.
import {
  array,
  boolean,
  check,
  exactOptional,
  integer,
  maxLength,
  minLength,
  minValue,
  number,
  object,
  pipe,
  string,
  trim,
} from 'valibot';
import { LEARNING_PROGRAMS, type LEVEL_ACTIONS, type LevelActions } from '../../app/shared/levels/level-actions.ts';
import { LABEL_LENGTH, SHOWCASE_NOTE_LENGTH, SHOWCASE_URL_LENGTH } from '../../app/shared/levels/level-state.ts';
import { markOf } from '../../app/shared/levels/levels.ts';
import type { Text } from '../../app/shared/texts/sources.ts';
import type { Answers } from '../actions.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { openFavourites } from '../pages/favourites.ts';
import { refuseOutdated } from '../refuse-outdated.ts';
import { audience, link } from '../schemas.ts';
import { levelMail } from './mails.ts';

const label = pipe(
  string(),
  maxLength(LABEL_LENGTH, 'Ein Name darf höchstens 60 Zeichen haben.' satisfies Text),
  trim(),
  minLength(1),
);
const url = pipe(
  link(SHOWCASE_URL_LENGTH),
  check((text) => text !== '', 'Bitte zu jedem Titel eine Webadresse angeben.' satisfies Text),
);
const level = pipe(number(), integer(), minValue(0));
const programs = Object.entries(LEARNING_PROGRAMS) as readonly (readonly [string, readonly string[]])[];

export function levelAnswers(ground: Ground): Answers<LevelActions, typeof LEVEL_ACTIONS> {
  const { levels } = ground;
  const favourites = openFavourites(ground);
  const confirmed = (account: string, program: string, steps: readonly string[]) => {
    const known = levels.booked(account, `${program} step`);
    return steps.filter((step) => known.includes(step));
  };
  /** Pages that were removed from the favourites stay out of the collections. */
  const ownMembers = async (account: string) => {
    const own = new Set((await favourites.of(account)).map(({ kind, layer }) => `${kind}:${layer}`));
    return (members: readonly string[]) => [...new Set(members)].filter((member) => own.has(member));
  };

  return {
    'xp-state': {
      takes: object({}),
      run: (_, { member }) => ({ ...levels.stateOf(member.id), workRules: ground.roleOf(member) !== 'user' }),
    },
    'xp-save': {
      takes: object({
        title: exactOptional(level),
        mail: exactOptional(boolean()),
        publicMilestones: exactOptional(boolean()),
        collections: exactOptional(
          pipe(array(object({ label, members: pipe(array(string()), maxLength(1000)) })), maxLength(100)),
        ),
        showcase: exactOptional(
          pipe(
            array(object({ label, url, note: pipe(string(), maxLength(SHOWCASE_NOTE_LENGTH)), audience })),
            maxLength(100),
          ),
        ),
        since: exactOptional(string()),
      }),
      async run({ collections, since, ...changes }, { member }) {
        const own = collections && (await ownMembers(member.id));
        refuseOutdated(since, levels.stateOf(member.id).settings);
        const kept = own && collections.map(({ label, members }) => ({ label, members: own(members) }));
        levels.change(member.id, kept ? { ...changes, collections: kept } : changes);
        return {};
      },
    },
    'xp-seen': {
      takes: object({ level }),
      run({ level }, { member, language, anonymous }) {
        const isHidden = anonymous || ground.layers.preferences.isHidden(member.id);
        if (!levels.confirm(member.id, level, isHidden) || !levels.stateOf(member.id).settings.mail) return {};
        const account = ground.accounts.find(member.id);
        if (account) void ground.mail(levelMail(account, markOf(level), language));
        return {};
      },
    },
    'learning-status': {
      takes: object({}),
      run: (_, { member }) => ({
        learning: Object.fromEntries(
          programs.map(([program, steps]) => [program, confirmed(member.id, program, steps)]),
        ),
      }),
    },
    'learning-complete': {
      takes: object({ program: string(), step: string() }),
      run({ program, step }, { member }) {
        const steps = programs.find(([name]) => name === program)?.[1] ?? [];
        if (!steps.includes(step)) throw new Refused('Ungültige Anfrage.');
        levels.book(member.id, `${program} step`, step);
        if (confirmed(member.id, program, steps).length === steps.length) {
          levels.book(member.id, program);
        }
        return { saved: true };
      },
    },
  };
}
