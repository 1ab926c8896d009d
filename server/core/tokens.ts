/** Sessions: access tokens (signed, short-lived) and refresh tokens (opaque, stored hashed). */
import { createHash, createHmac, randomBytes, randomUUID } from 'node:crypto';
import type { AuthResponse } from '../../src/model/types/session';
import { type Account, findAccount, toSessionUser } from './accounts.ts';
import type { Core } from './core.ts';
import { fail } from './errors.ts';
import { isSameSecret } from './login-key.ts';

export interface Session {
  id: string;
  userId: string;
  deviceId: string | null;
  refreshHash: string;
  previousRefreshHash: string | null;
  tokenNumber: number;
  createdAt: string;
  lastUsedAt: string;
  endedAt: string | null;
  endReason: 'device' | null;
}

interface Claims {
  sub: string;
  sid: string;
  did: string | null;
  /** Number of the token pair it was issued with. */
  num: number;
  iat: number;
  exp: number;
}

/** A sign-in without a registered device expires after this time without use. */
const DEVICELESS_MS = 60 * 60_000;

const JWT_HEADER = Buffer.from('{"alg":"HS256","typ":"JWT"}').toString('base64url');
const hashToken = (token: string) => createHash('sha256').update(token).digest('base64');
const generateRefreshToken = () => randomBytes(32).toString('base64url');

function sign(core: Core, content: string) {
  return createHmac('sha256', core.secrets.tokens).update(content).digest('base64url');
}

export function createAccessToken(
  core: Core,
  session: Pick<Session, 'id' | 'userId' | 'deviceId' | 'tokenNumber'>,
) {
  const iat = Math.floor(core.clock.now() / 1000);
  const claims: Claims = {
    sub: session.userId,
    sid: session.id,
    did: session.deviceId,
    num: session.tokenNumber,
    iat,
    exp: iat + core.switches.accessTokenSeconds,
  };
  const content = `${JWT_HEADER}.${Buffer.from(JSON.stringify(claims)).toString('base64url')}`;
  return `${content}.${sign(core, content)}`;
}

export function startSession(core: Core, account: Account): AuthResponse {
  const refreshToken = generateRefreshToken();
  const session = { id: randomUUID(), userId: account.id, deviceId: null, tokenNumber: 1 };
  core.db.run(
    'INSERT INTO sessions (id, userId, refreshHash, createdAt, lastUsedAt) VALUES (?, ?, ?, ?, ?)',
    session.id,
    account.id,
    hashToken(refreshToken),
    core.clock.iso(),
    core.clock.iso(),
  );
  return { accessToken: createAccessToken(core, session), refreshToken, user: toSessionUser(core, account) };
}

/** Returns the account and session of an access token. Any problem with the token is a 401. */
export function authenticate(core: Core, token: string) {
  const [header, payload, signature] = token.split('.');
  if (!payload || !signature || !isSameSecret(signature, sign(core, `${header}.${payload}`))) {
    throw fail(401, 'bad access token');
  }
  const claims: Claims = JSON.parse(Buffer.from(payload, 'base64url').toString());
  if (claims.exp * 1000 <= core.clock.now()) throw fail(401, 'access token expired');
  const session = core.db.one<Session>('SELECT * FROM sessions WHERE id = ?', claims.sid);
  if (!session || hasEnded(core, session)) throw fail(401, getEndMessage(session));
  const account = requireAccount(core, session);
  // The client has received its newest token pair, so the previous refresh token is no longer needed.
  const isNewestPair = claims.num === session.tokenNumber;
  core.db.run(
    `UPDATE sessions SET lastUsedAt = ?, previousRefreshHash = CASE WHEN ? THEN NULL ELSE previousRefreshHash END
      WHERE id = ?`,
    core.clock.iso(),
    isNewestPair,
    session.id,
  );
  if (session.deviceId) touchDevice(core, session.deviceId);
  return { account, session };
}

export function refreshSession(core: Core, refreshToken: string, deviceId: string | undefined): AuthResponse {
  const hash = hashToken(refreshToken);
  const session = core.db.one<Session>(
    'SELECT * FROM sessions WHERE refreshHash = ? OR previousRefreshHash = ?',
    hash,
    hash,
  );
  if (!session || hasEnded(core, session)) throw fail(401, getEndMessage(session));
  const account = requireAccount(core, session);
  if (deviceId && deviceId !== session.deviceId) {
    const device = core.db.one('SELECT id FROM devices WHERE id = ? AND userId = ?', deviceId, account.id);
    if (!device) throw fail(401, 'not a device of this account');
  }
  // The successor of a refresh token is fixed: responses get lost, and browser tabs refresh concurrently.
  const nextToken = createHmac('sha256', core.secrets.tokens).update(refreshToken).digest('base64url');
  const isRepeated = hash === session.previousRefreshHash;
  const refreshed = {
    ...session,
    deviceId: deviceId || session.deviceId,
    tokenNumber: session.tokenNumber + (isRepeated ? 0 : 1),
  };
  core.db.run(
    `UPDATE sessions SET deviceId = ?, tokenNumber = ?, refreshHash = ?, previousRefreshHash = ?, lastUsedAt = ?
      WHERE id = ?`,
    refreshed.deviceId,
    refreshed.tokenNumber,
    hashToken(nextToken),
    hash,
    core.clock.iso(),
    session.id,
  );
  return {
    accessToken: createAccessToken(core, refreshed),
    refreshToken: nextToken,
    user: toSessionUser(core, account),
  };
}

/** Ends sessions and their connections. With `reason` "device" the client also drops its device id. */
export function endSessions(
  core: Core,
  sessions: Pick<Session, 'id'>[],
  reason: Session['endReason'] = null,
) {
  for (const { id } of sessions) {
    core.db.run(
      'UPDATE sessions SET endedAt = ?, endReason = ? WHERE id = ? AND endedAt IS NULL',
      core.clock.iso(),
      reason,
      id,
    );
    core.events.closeSession(id);
  }
}

export function touchDevice(core: Core, deviceId: string) {
  core.db.run('UPDATE devices SET lastSeenAt = ? WHERE id = ?', core.clock.iso(), deviceId);
}

function requireAccount(core: Core, session: Session) {
  const account = findAccount(core, session.userId);
  if (!account) throw fail(401, 'account deleted');
  if (account.bannedAt) throw fail(403, 'account banned', { errorCode: 'ACCOUNT_BANNED' });
  return account;
}

function hasEnded(core: Core, session: Session) {
  if (session.endedAt) return true;
  return !session.deviceId && Date.parse(session.lastUsedAt) + DEVICELESS_MS <= core.clock.now();
}

function getEndMessage(session: Session | undefined) {
  return session?.endReason === 'device' ? 'Device session has ended' : 'session has ended';
}
