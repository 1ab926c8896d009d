/** Launched mini apps, and the signed data that proves to a bot who opened its page. */
import { createHmac, randomUUID } from 'node:crypto';
import type { MiniAppLaunchRequest } from '../../src/model/types/bots';
import type { Account } from '../core/accounts.ts';
import type { Core } from '../core/core.ts';
import { isSameSecret } from '../core/login-key.ts';
import { perServer } from '../core/memory.ts';

export const MINI_APP_TABLES = `
CREATE TABLE IF NOT EXISTS mini_app_sessions (
  id TEXT PRIMARY KEY,
  queryId TEXT NOT NULL UNIQUE,            -- the only id that the page receives
  userId TEXT NOT NULL REFERENCES accounts (id),
  botId TEXT NOT NULL REFERENCES accounts (id),
  source TEXT NOT NULL,
  conversationId TEXT,
  createdAt TEXT NOT NULL,
  answeredAt TEXT
);
CREATE INDEX IF NOT EXISTS mini_app_sessions_age ON mini_app_sessions (createdAt);
CREATE TABLE IF NOT EXISTS mini_app_values (
  userId TEXT NOT NULL REFERENCES accounts (id),
  botId TEXT NOT NULL REFERENCES accounts (id),
  name TEXT NOT NULL,
  value TEXT NOT NULL,
  PRIMARY KEY (userId, botId, name)
) WITHOUT ROWID;
`;

export interface MiniAppSession {
  id: string;
  queryId: string;
  userId: string;
  botId: string;
  source: MiniAppLaunchRequest['source'];
  conversationId: string | null;
  createdAt: string;
  answeredAt: string | null;
}

/** Sessions that no one closes expire after this time. */
const SESSION_LIFETIME_MS = 7 * 86_400_000;
const LAUNCH_DATA_LIFETIME_MS = 3_600_000;
const MAX_WAIT_MS = 30_000;

const endListeners = perServer(() => new Map<string, Set<() => void>>());

export function startSession(
  core: Core,
  fields: Omit<MiniAppSession, 'id' | 'queryId' | 'createdAt' | 'answeredAt'>,
) {
  core.db.run('DELETE FROM mini_app_sessions WHERE createdAt < ?', core.clock.iso(-SESSION_LIFETIME_MS));
  return core.db.one<MiniAppSession>(
    `INSERT INTO mini_app_sessions (id, queryId, userId, botId, source, conversationId, createdAt)
       VALUES (?, ?, ?, ?, ?, ?, ?) RETURNING *`,
    randomUUID(),
    randomUUID(),
    fields.userId,
    fields.botId,
    fields.source,
    fields.conversationId,
    core.clock.iso(),
  )!;
}

export function findSession(core: Core, column: 'id' | 'queryId', value: string) {
  return core.db.one<MiniAppSession>(`SELECT * FROM mini_app_sessions WHERE ${column} = ?`, value);
}

/** Called when the bot has replied. The client then closes the mini app. */
export function endSession(core: Core, { id }: MiniAppSession) {
  core.db.run('UPDATE mini_app_sessions SET answeredAt = ? WHERE id = ?', core.clock.iso(), id);
  for (const onEnd of endListeners(core).get(id) ?? []) onEnd();
}

/** Returns true once the bot has replied. Gives up after MAX_WAIT_MS, in case the client has disappeared. */
export async function waitForSessionEnd(core: Core, { id, answeredAt }: MiniAppSession) {
  if (answeredAt) return true;
  const listeners = endListeners(core).get(id) ?? new Set();
  endListeners(core).set(id, listeners);
  return new Promise<boolean>((resolve) => {
    const finish = (isAnswered: boolean) => {
      clearTimeout(timer);
      listeners.delete(onEnd);
      if (listeners.size === 0) endListeners(core).delete(id);
      resolve(isAnswered);
    };
    const onEnd = () => finish(/* isAnswered */ true);
    const timer = setTimeout(() => finish(/* isAnswered */ false), MAX_WAIT_MS).unref();
    listeners.add(onEnd);
  });
}

/** Returns form-encoded data with a hash of all other fields. Nothing in it gives access to the account. */
export function signInitData(core: Core, session: MiniAppSession, account: Account, startParam?: string) {
  const { id, displayName, username } = account;
  const fields = new URLSearchParams({
    query_id: session.queryId,
    user: JSON.stringify({ id, first_name: displayName, username, language_code: 'ru' }),
    auth_date: String(Math.floor(core.clock.now() / 1000)),
    ...(startParam ? { start_param: startParam } : {}),
  });
  fields.set('hash', hashInitData(core, session.botId, fields));
  return fields.toString();
}

/** Checks data from a mini app's page, as its bot does. */
export function verifyInitData(core: Core, initData: string) {
  const fields = new URLSearchParams(initData);
  const session = findSession(core, 'queryId', fields.get('query_id') ?? '');
  const hash = fields.get('hash') ?? '';
  fields.delete('hash');
  if (!session || !isSameSecret(hash, hashInitData(core, session.botId, fields))) return undefined;
  const age = core.clock.now() - Number(fields.get('auth_date')) * 1000;
  return age <= LAUNCH_DATA_LIFETIME_MS ? session : undefined;
}

function hashInitData(core: Core, botId: string, fields: URLSearchParams) {
  const token = createHmac('sha256', core.secrets.bots).update(botId).digest('base64url');
  const key = createHmac('sha256', 'WebAppData').update(token).digest();
  const lines = [...fields].map(([name, value]) => `${name}=${value}`).sort();
  return createHmac('sha256', key).update(lines.join('\n')).digest('hex');
}
