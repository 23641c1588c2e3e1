// Who is in a chat, as one of them gets to see it.
import type { Participant, ParticipantList } from '../../app/shared/chat/chat-protocol.ts';
import { createRights } from '../conversations/rights.ts';
import type { Ground } from '../endpoint.ts';
import { factsFor } from '../public-profile.ts';
import { seconds } from '../seconds.ts';
import type { Connection, Room } from './connections.ts';

export type Participants = (inside: Room['people'], reader: Connection) => ParticipantList;

export function createParticipants(ground: Ground): Participants {
  const { accounts, blockedPeople, clock, layers, membership, people } = ground;
  const talks = createRights(ground, people.consent);
  const { preferences, presence } = layers;
  const { profiles, relationships } = people;

  function isListed(person: string, apps: ReadonlySet<Connection>, reader: string): boolean {
    if (person !== reader && blockedPeople.between(person, reader)) return false;
    if (person.startsWith('g:')) return true;
    const id = person.slice(2);
    const { visible, websiteVisible } = preferences.of(id);
    // A member who reads anonymously with one app may be seen elsewhere with another.
    return visible && websiteVisible && [...apps].some(({ signIn }) => presence.showsItself(id, signIn));
  }
  function member(id: string, name: string, reader: string): Participant {
    const account = accounts.find(id);
    const settings = account && profiles.of(account);
    const marks = membership.badges.of(id);
    const fields = settings ? factsFor(account, settings, ['public'], marks) : {};
    const known = { id, username: name, ...marks, guest: false, fields };
    if (!reader.startsWith('u:')) return known;
    const relationship = relationships.of(reader.slice(2), id);
    const mine = reader === `u:${id}`;
    const canRequest = !mine && relationship === '' && settings?.friendRequests === 'everyone';
    return { ...known, mine, relationship, canRequest, canMessage: talks.canMessage(reader.slice(2), id) };
  }

  return (inside, { person: reader }) => {
    const listed = [...inside].filter(([person, apps]) => isListed(person, apps, reader));
    return {
      members: listed.map(([person, apps]) => {
        const name = [...apps].at(-1)?.name ?? '';
        return person.startsWith('g:')
          ? { id: null, username: name, guest: true, fields: {}, guestId: person }
          : member(person.slice(2), name, reader);
      }),
      total: inside.size,
      guests: [...inside.keys()].filter((person) => person.startsWith('g:')).length,
      unlisted: inside.size - listed.length,
      checkedAt: seconds(clock.now()),
    };
  };
}
