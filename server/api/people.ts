/** Users: search, profiles, and the user's own profile and privacy settings. */

import { foldForSearch } from '../../src/model/graphemes.ts';
import type { PublicProfile } from '../../src/model/types/people';
import { LEGACY_SPACE_ID } from '../../src/model/types/spaces.ts';
import {
  type Account,
  findAccount,
  findAccountByUsername,
  isUsernameFree,
  normalizePhone,
  publishUserChange,
  setAvatar,
  USERNAME_PATTERN,
} from '../core/accounts.ts';
import { getAge, isDate } from '../core/birthday.ts';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import {
  type Fields,
  flag,
  integer,
  nameText,
  optionalImage,
  optionalText,
  text,
  texts,
} from '../core/input.ts';
import { perServer } from '../core/memory.ts';
import { changePresenceAudience } from '../core/presence.ts';
import { defineRoutes } from '../core/routes.ts';
import { readProfilePhone } from './auth-account.ts';
import { canUseBot, countUsers, listSharedSpaceIds } from './bots-access.ts';
import { listChatPartnerIds } from './chats.ts';
import { assertSpaceMember, canJoinMoreSpaces, getSpaceRole } from './membership.ts';
import { getLockedPrivacy } from './parental-rules.ts';
import {
  getPrivacySettings,
  getStoredPrivacy,
  isAllowed,
  isAllowedByPrivacy,
  PRIVACY_FIELDS,
  readPeople,
  summarizePeople,
} from './people-summaries.ts';

const MAX_RESULTS = 30;
const MAX_PHONES_PER_DAY = 50_000;
const MIN_AGE = 12;
/** Shorter numbers are not searched for. */
const MIN_PHONE_DIGITS = 10;

/** Phone numbers looked up today, by account. */
const phoneLookups = perServer(() => new Map<string, { day: string; count: number }>());

export const peopleRoutes = defineRoutes((api) => {
  api.get('/users/search', ({ core, account, deviceId, query }) => {
    const people = summarizePeople(core, account.id, searchUserIds(core, account, deviceId, query));
    return { users: [...people.values()].map((person) => (person.isBot ? withBio(core, person) : person)) };
  });

  api.get('/users/suggested-bots', ({ core, account, deviceId, query }) =>
    listBots(core, account, deviceId, query),
  );

  api.get('/users/:id/similar-bots', ({ core, account, deviceId, params, query }) => {
    const { users, total } = listBots(core, account, deviceId, query, params.id);
    const userCounts = users.map(({ id }) => [id, countUsers(core, id)]);
    return { users, total, userCounts: Object.fromEntries(userCounts) };
  });

  api.get('/users/:id/public-profile', ({ core, account, params }) => ({
    user: describeProfile(core, account, params.id),
  }));

  api.get('/users/by-username/:name/public-profile', ({ core, account, params }) => ({
    user: describeProfile(core, account, findAccountByUsername(core, params.name)?.id),
  }));

  api.get('/users/:id/avatar-full', ({ core, account, params }) => {
    const person = findAccount(core, params.id);
    if (!person) throw fail(404, 'no such person');
    const [rules] = readPeople(core, account.id, [person.id]);
    const isShown = rules && isAllowedByPrivacy(rules, account.id, 'profilePhoto');
    return { avatar: isShown ? (person.avatarFull ?? person.avatar) : null };
  });

  api.large.post('/users/match-phones', ({ core, account, body }) => ({
    matches: matchPhones(core, account, texts(body, 'phones', MAX_PHONES_PER_DAY)),
  }));

  api.large.patch('/users/me', ({ core, account, deviceId, body }) => {
    core.db.transaction(() => changeProfile(core, account, body));
    if (['displayName', 'username', 'avatar'].some((field) => body[field] !== undefined)) {
      notifyProfileChanged(core, account.id);
    }
    return { user: publishUserChange(core, account.id, deviceId) };
  });

  api.get('/users/me/privacy', ({ core, account }) => ({ privacy: getPrivacySettings(core, account.id) }));

  api.patch('/users/me/privacy', ({ core, account, body }) => {
    const privacy = getStoredPrivacy(core, account.id);
    const locked = getLockedPrivacy(core, account.id);
    for (const field of PRIVACY_FIELDS) {
      if (body[field] === undefined) continue;
      if (locked[field]) throw fail(403, 'PARENTAL_CONTROL_RESTRICTED');
      privacy[field] = text(body, field, { pattern: /^(EVERYONE|CONTACTS|NOBODY)$/ }) as 'EVERYONE';
    }
    changePresenceAudience(core, account.id, () =>
      core.db.run(
        'INSERT OR REPLACE INTO privacy_settings (userId, settings) VALUES (?, ?)',
        account.id,
        JSON.stringify(privacy),
      ),
    );
    if (body.profilePhoto !== undefined) notifyProfileChanged(core, account.id);
    return { privacy: getPrivacySettings(core, account.id) };
  });

  api.get('/users/me/mini-app-consent', ({ account }) => ({ accepted: account.miniAppConsentAt !== null }));

  api.post('/users/me/mini-app-consent', ({ core, account }) => {
    core.db.run('UPDATE accounts SET miniAppConsentAt = ? WHERE id = ?', core.clock.iso(), account.id);
  });
});

const notifyProfileChanged = (core: Core, userId: string) =>
  core.events.sendToAccounts(listChatPartnerIds(core, userId), 'person.changed', { userId });

/** Returns the users whose numbers match and who can be found by the viewer. */
export function matchPhones(core: Core, account: Account, normalizedPhones: string[]) {
  limitPhoneLookups(core, account.id, normalizedPhones.length);
  const accounts = core.db.all<{ id: string; phone: string }>(
    `SELECT id, phone FROM accounts
      WHERE phone IN (SELECT value FROM json_each(?)) AND phoneVerified = 1 AND deletedAt IS NULL`,
    JSON.stringify(normalizedPhones),
  );
  const people = summarizePeople(core, account.id, filterFindable(core, account, 'foundByPhone', accounts));
  const idByPhone = new Map(accounts.map(({ id, phone }) => [phone, id]));
  return normalizedPhones.flatMap((phoneNormalized) => {
    const profile = people.get(idByPhone.get(phoneNormalized) ?? '');
    return profile ? [{ phoneNormalized, profile }] : [];
  });
}

/** The search text may be a secret phrase typed into the wrong field: it must not be stored anywhere. */
function searchUserIds(
  core: Core,
  account: Account,
  deviceId: string | null,
  query: Record<string, string | undefined>,
) {
  const readTerm = (field: string) => query[field]?.trim().toLowerCase().replace(/^@/, '') ?? '';
  const [email, username, name] = [readTerm('email'), readTerm('username'), readTerm('name')];
  const phone = query.phone ? normalizePhone(query.phone) : '';
  if (!email && !username && !name && !phone) return [];
  const { spaceId } = query;
  if (spaceId) assertSpaceMember(core, spaceId, account.id);

  const people = core.db.all<Pick<Account, 'id' | 'email' | 'username' | 'displayName' | 'phone' | 'isBot'>>(
    `SELECT id, email, username, displayName, CASE phoneVerified WHEN 1 THEN phone END AS phone, isBot
       FROM accounts WHERE deletedAt IS NULL AND id <> ?`,
    account.id,
  );
  const matches = {
    foundByEmail: people.filter((person) => email && person.email === email),
    foundByPhone: people.filter((person) => phone.length >= MIN_PHONE_DIGITS && person.phone === phone),
    foundByUsername: people.filter(
      (person) =>
        (username && hasWordStartingWith(person.username, username)) ||
        (name && hasWordStartingWith(person.displayName, name)),
    ),
  };
  const findableIds = new Set<string>();
  for (const [rule, candidates] of Object.entries(matches)) {
    for (const id of filterFindable(core, account, rule as keyof typeof matches, candidates))
      findableIds.add(id);
  }
  /** Without a space to search in, bots must share one with the user. */
  const isInScope = ({ id, isBot }: (typeof people)[number]) =>
    spaceId
      ? getSpaceRole(core, spaceId, id)
      : !isBot || listSharedSpaceIds(core, account.id, id, deviceId).length > 0;
  return people
    .filter((person) => findableIds.has(person.id) && isInScope(person))
    .filter(({ id }) => query.forInvite !== 'true' || canInvite(core, account, id, spaceId))
    .slice(0, MAX_RESULTS)
    .map(({ id }) => id);
}

/** Matches from the start of any word, across as many words as needed. */
function hasWordStartingWith(value: string, start: string) {
  const prefix = foldForSearch(start);
  const words = foldForSearch(value).split(/(?<=[\s_-])/);
  return words.some((_word, index) => words.slice(index).join('').startsWith(prefix));
}

/** Returns ids of users whose privacy rules let the viewer find them and who have not blocked the viewer. */
function filterFindable(
  core: Core,
  account: Account,
  rule: 'foundByEmail' | 'foundByUsername' | 'foundByPhone',
  people: { id: string }[],
) {
  if (people.length === 0) return [];
  return readPeople(
    core,
    account.id,
    people.map(({ id }) => id),
  )
    .filter((person) => !person.hasBlockedViewer && isAllowedByPrivacy(person, account.id, rule))
    .map(({ id }) => id);
}

function canInvite(core: Core, account: Account, id: string, spaceId = LEGACY_SPACE_ID) {
  if (!isAllowed(core, 'groupInvites', id, account.id, spaceId)) return false;
  if (spaceId === LEGACY_SPACE_ID || getSpaceRole(core, spaceId, id)) return true;
  return isAllowed(core, 'spaceInvites', id, account.id, spaceId) && canJoinMoreSpaces(core, id);
}

function withBio<Person extends { id: string }>(core: Core, person: Person) {
  return { ...person, bio: findAccount(core, person.id)?.bio ?? null };
}

function listBots(core: Core, account: Account, deviceId: string | null, query: Fields, exceptId = '') {
  const limit = integer(query, 'limit', { min: 1, max: 100, defaultValue: MAX_RESULTS });
  const offset = integer(query, 'offset', { defaultValue: 0 });
  const bots = core.db
    .all<{ id: string }>(
      'SELECT id FROM accounts WHERE isBot = 1 AND deletedAt IS NULL AND id <> ? ORDER BY createdAt, id',
      exceptId,
    )
    .filter(({ id }) => canUseBot(core, account.id, id, deviceId));
  const page = bots.slice(offset, offset + limit).map(({ id }) => id);
  const people = summarizePeople(core, account.id, page);
  return {
    users: page.map((id) => withBio(core, people.get(id)!)),
    hasMore: bots.length > offset + limit,
    total: bots.length,
  };
}

/** Includes deleted accounts, since their messages in groups still name the author. */
function describeProfile(core: Core, account: Account, userId = ''): PublicProfile {
  const [person] = readPeople(core, account.id, [userId]);
  if (!person) throw fail(404, 'no such person');
  const summary = summarizePeople(core, account.id, [userId]).get(userId)!;
  if (person.deletedAt) return { ...summary, phone: null, birthday: null, bio: null };
  return {
    ...summary,
    phone: person.phone && isAllowedByPrivacy(person, account.id, 'phone') ? `+${person.phone}` : null,
    birthday: isAllowedByPrivacy(person, account.id, 'birthday') ? person.birthday : null,
    bio: person.bio,
  };
}

/** Throws 429 if the user would exceed the daily limit. */
function limitPhoneLookups(core: Core, userId: string, count: number) {
  const day = core.clock.iso().slice(0, 10);
  const today = phoneLookups(core).get(userId);
  const total = (today?.day === day ? today.count : 0) + count;
  if (total > MAX_PHONES_PER_DAY) throw fail(429, 'too many numbers today');
  phoneLookups(core).set(userId, { day, count: total });
}

function changeProfile(core: Core, account: Account, body: Fields) {
  const setColumn = (column: string, value: string | number | null) => {
    core.db.run(`UPDATE accounts SET ${column} = ? WHERE id = ?`, value, account.id);
  };
  if (body.displayName !== undefined) setColumn('displayName', nameText(body, 'displayName'));
  if (body.username !== undefined) {
    const username = text(body, 'username', { pattern: USERNAME_PATTERN });
    if (!isUsernameFree(core, username, account.id)) throw fail(409, 'this name is taken');
    setColumn('username', username);
  }
  if (body.bio !== undefined) setColumn('bio', optionalText(body, 'bio', { max: 2000 }) || null);
  if (body.birthday !== undefined) setColumn('birthday', readBirthday(core, body));
  if (body.discoverEnabled !== undefined) setColumn('discoverEnabled', flag(body, 'discoverEnabled') ? 1 : 0);
  if (body.phone !== undefined) {
    const phone = readProfilePhone(optionalText(body, 'phone', { max: 50 }) ?? '');
    if (phone !== account.phone) {
      setColumn('phone', phone);
      setColumn('phoneVerified', 0);
    }
  }
  if (body.avatar !== undefined || body.avatarFull !== undefined) {
    const avatar = optionalImage(body, 'avatar', 'small');
    const avatarFull = optionalImage(body, 'avatarFull', 'full');
    const newAvatar = avatar === undefined ? account.avatar : avatar || null;
    setAvatar(core, account.id, newAvatar, avatarFull || null);
  }
}

function readBirthday(core: Core, body: Fields) {
  const birthday = optionalText(body, 'birthday', { max: 10 });
  if (!birthday) return null;
  if (!isDate(birthday)) throw fail(400, 'bad or missing field: birthday');
  if (getAge(core.clock.iso(), birthday) < MIN_AGE) throw fail(400, 'BIRTHDAY_MIN_AGE_NOT_MET');
  return birthday;
}
