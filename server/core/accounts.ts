/** Account lookup and creation, and normalization of email addresses and phone numbers. */
import { randomBytes, randomUUID } from 'node:crypto';
import type { SessionUser } from '../../src/model/types/session';
import type { Core } from './core.ts';
import { generateSalt } from './login-key.ts';

export interface Account {
  id: string;
  email: string;
  username: string;
  displayName: string;
  avatar: string | null;
  avatarFull: string | null;
  avatarKey: string | null;
  bio: string | null;
  birthday: string | null;
  /** Digits only. */
  phone: string | null;
  phoneVerified: 0 | 1;
  discoverEnabled: 0 | 1;
  isBot: 0 | 1;
  /** `RequestedBotRights` as JSON. */
  botWishes: string | null;
  isDemo: 0 | 1;
  miniAppConsentAt: string | null;
  lastSeenAt: string | null;
  createdAt: string;
  bannedAt: string | null;
  deletedAt: string | null;
  loginSalt: string;
  loginHash: string | null;
}

/** Rights that a bot requests when it is made an administrator. */
export interface RequestedBotRights {
  group: string[];
  channel: string[];
  space: string[];
}

export function getRequestedBotRights(core: Core, userId: string): RequestedBotRights | null {
  const rights = findAccount(core, userId)?.botWishes;
  return rights ? JSON.parse(rights) : null;
}

export const USERNAME_PATTERN = /^[A-Za-z0-9_-]{6,32}$/;

export function findAccount(core: Core, userId: string) {
  return core.db.one<Account>('SELECT * FROM accounts WHERE id = ? AND deletedAt IS NULL', userId);
}

export function findAccountByUsername(core: Core, username: string) {
  return core.db.one<Account>(
    'SELECT * FROM accounts WHERE lower(username) = lower(?) AND deletedAt IS NULL',
    username,
  );
}

/** Users and channels share one namespace. */
export function isUsernameFree(core: Core, username: string, exceptUserId?: string) {
  const owner = findAccountByUsername(core, username);
  return (!owner || owner.id === exceptUserId) && !core.directory.isChannelName(username);
}

export function normalizeEmail(email: string) {
  return email.trim().toLowerCase();
}

/** Keeps only the digits. A leading 8 of 11 digits becomes 7, unless the number was typed with "+". */
export function normalizePhone(phone: string) {
  const digits = phone.replace(/\D/g, '');
  const hasNationalPrefix = digits.length === 11 && digits.startsWith('8') && !phone.trim().startsWith('+');
  return hasNationalPrefix ? `7${digits.slice(1)}` : digits;
}

/** Finds an account by email address or phone number as typed. Unverified phone numbers do not count. */
export function findAccountByLogin(core: Core, login: string) {
  if (login.includes('@')) {
    return core.db.one<Account>(
      'SELECT * FROM accounts WHERE email = ? AND deletedAt IS NULL',
      normalizeEmail(login),
    );
  }
  const phone = normalizePhone(login);
  if (phone.length < 10) return undefined;
  // Ten digits without a "+" may lack the leading 7 that registration adds.
  const mayLackCountryCode = phone.length === 10 && !login.trim().startsWith('+');
  return core.db.one<Account>(
    'SELECT * FROM accounts WHERE phone IN (?, ?) AND phoneVerified = 1 AND deletedAt IS NULL',
    phone,
    mayLackCountryCode ? `7${phone}` : phone,
  );
}

export function toSessionUser(core: Core, account: Account): SessionUser {
  return {
    id: account.id,
    email: account.email,
    username: account.username,
    displayName: account.displayName,
    avatar: account.avatar,
    avatarUrl: getAvatarUrl(core, account),
    bio: account.bio,
    birthday: account.birthday,
    phone: account.phone && `+${account.phone}`,
    phoneVerified: account.phoneVerified === 1,
    discoverEnabled: account.discoverEnabled === 1,
  };
}

/** Returns the updated profile for the device that changed it, and notifies the user's other devices. */
export function publishUserChange(core: Core, id: string, exceptDeviceId: string | null): SessionUser {
  core.events.sendToAccount(id, 'profile.changed', {}, { exceptDeviceId });
  return toSessionUser(core, findAccount(core, id)!);
}

/** Returns a URL that needs no token: its key is unguessable and changes with the avatar. */
export function getAvatarUrl(core: Core, account: Pick<Account, 'avatar' | 'avatarKey'>) {
  return account.avatar && account.avatarKey ? `${core.apiUrl()}/avatars/${account.avatarKey}` : null;
}

/** `avatar` is the thumbnail, `avatarFull` the full-screen version; null removes them. */
export function setAvatar(core: Core, userId: string, avatar: string | null, avatarFull: string | null) {
  core.db.run(
    'UPDATE accounts SET avatar = ?, avatarFull = ?, avatarKey = ? WHERE id = ?',
    avatar,
    avatarFull,
    avatar && randomBytes(18).toString('base64url'),
    userId,
  );
}

export type NewAccount = Pick<Account, 'email' | 'username' | 'displayName'> &
  Partial<Omit<Account, 'id' | 'createdAt'>>;

export function createAccount(core: Core, fields: NewAccount): Account {
  const account: Account = {
    id: randomUUID(),
    avatar: null,
    avatarFull: null,
    avatarKey: null,
    bio: null,
    birthday: null,
    phone: null,
    phoneVerified: 0,
    discoverEnabled: 1,
    isBot: 0,
    botWishes: null,
    isDemo: 0,
    miniAppConsentAt: null,
    lastSeenAt: null,
    createdAt: core.clock.iso(),
    bannedAt: null,
    deletedAt: null,
    loginSalt: generateSalt(),
    loginHash: null,
    ...fields,
  };
  const columns = Object.keys(account) as (keyof Account)[];
  core.db.transaction(() => {
    core.db.run(
      `INSERT INTO accounts (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`,
      ...columns.map((name) => account[name]),
    );
    core.directory.onAccountCreated(account.id);
  });
  return account;
}
