// Profiles as the server would answer for them.
import { standingAt } from '../app/shared/levels/levels.ts';
import type { ProfileComment, ProfilePost, ProfileSettings } from '../app/shared/people/profile.ts';
import { PROFILE_FIELDS } from '../app/shared/people/profile.ts';
import { id, picture } from './board.ts';

const NOON = Date.UTC(2026, 7, 22, 11, 52) / 1000;
const stars = (count = 0, average = 0) => ({ count, average, dimensions: [], mine: {} });

export const settings = (change: Partial<ProfileSettings> = {}): ProfileSettings => ({
  displayNameMode: 'username',
  fields: {
    ...(Object.fromEntries(PROFILE_FIELDS.map((field) => [field, ''])) as ProfileSettings['fields']),
    firstName: 'Mira',
    lastName: 'Wolff',
  },
  contacts: [],
  visibility: Object.fromEntries(PROFILE_FIELDS.map((field) => [field, 'public'])) as ProfileSettings['visibility'],
  avatar: '',
  cover: '',
  friendsVisibility: 'friends',
  friendRequests: 'everyone',
  messages: 'everyone',
  groupInvitations: 'everyone',
  ...change,
});

export const profile = (change: object = {}) => ({
  id: id(1),
  username: 'aylin.demir',
  mine: false,
  relationship: '',
  blockedByMe: false,
  canRequest: true,
  canMessage: false,
  cover: id(70),
  avatar: id(71),
  joined: Date.UTC(2024, 2, 5) / 1000,
  friendsCount: 38,
  fields: {
    displayName: 'Aylin Demir',
    bio: 'Ich zeichne Karten und laufe sie danach ab. Meistens vor dem Frühstück.',
    city: 'Bad Tannau',
    country: 'Deutschland',
    website: 'https://wanderkarten.example/',
  },
  contacts: [{ kind: 'link', label: 'Kartenarchiv', value: 'https://archiv.example/' }],
  stars: stars(31, 4.9),
  progress: standingAt(29_480),
  ...change,
});

export const profilePost = (number: number, change: Partial<ProfilePost> = {}): ProfilePost => ({
  id: id(100 + number),
  author: id(1),
  username: 'aylin.demir',
  created: NOON - number * 86_400,
  edited: 0,
  audience: 'public',
  body: `Beitrag ${number}`,
  files: [],
  stars: stars(6, 4.8),
  commentsCount: 4,
  canDelete: false,
  ...change,
});

export const profileComment = (number: number, change: Partial<ProfileComment> = {}): ProfileComment => ({
  id: id(300 + number),
  author: id(2),
  username: 'jonas.b',
  created: NOON + number * 60,
  edited: 0,
  body: `Kommentar ${number}`,
  moderatorRole: false,
  ...change,
});

export const timeline: readonly ProfilePost[] = [
  profilePost(0, {
    body: 'Für alle, die morgen zum ersten Mal mitkommen:',
    shared: {
      kind: 'content',
      id: id(900),
      author: id(2),
      username: 'Jonas Brandt',
      title: 'Zwei Stunden reichen nicht',
      body: 'Mit Pausen an den drei Aussichten waren es bei uns eher drei. Mit Kindern lieber den halben Tag.',
      files: [],
    },
  }),
  profilePost(2, { body: '', audience: 'friends', files: [picture(72), picture(73, 800, 800), picture(74, 600, 900)] }),
  profilePost(11, {
    edited: NOON,
    body: 'Wer hat eine alte Wanderkarte vom Elbtal übrig? Ich suche Blätter von vor 1990, gern mit Kaffeeflecken und Randnotizen.',
  }),
];
