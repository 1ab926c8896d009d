/**
 * What an account hides: whole spaces on selected devices, shown again with a code word, and the folder of
 * hidden chats, opened with a phrase. Every change is confirmed with a code sent by email.
 */
import { randomUUID } from 'node:crypto';
import type { Account } from '../core/accounts.ts';
import type { Core } from '../core/core.ts';
import { type CodePurpose, checkCode, sendCode } from '../core/email-codes.ts';
import { fail } from '../core/errors.ts';
import { type Fields, flag, optionalText, record, records, text, texts } from '../core/input.ts';
import { deriveLoginKey, generateSalt, hashLoginKey, isSameSecret } from '../core/login-key.ts';
import type { MailKind } from '../core/mails.ts';
import { perServer } from '../core/memory.ts';
import { defineRoutes } from '../core/routes.ts';
import { revealedDevices } from './chats.ts';
import { listVisibleSpaceIds } from './spaces.ts';

const MIN_CODE_WORD_LENGTH = 4;
/** Allows for normal searches: clients try every text in the space search as the code word. */
const MAX_UNLOCK_ATTEMPTS_PER_HOUR = 30;
const HOUR_MS = 3_600_000;

type Purpose = Extract<CodePurpose, 'visibility' | 'code_word' | 'phrase'>;
type HiddenSets = Map<string, Set<string>>;

interface PendingRequest {
  userId: string;
  purpose: Purpose;
  /** The complete hidden set of each device that changes. */
  hidden?: HiddenSets;
}

interface Secrets {
  codeWordHash: string | null;
  hiddenChatsVerifier: string | null;
}

const pendingRequests = perServer(() => new Map<string, PendingRequest>());
const unlockTimes = perServer(() => new Map<string, number[]>());

const MAILS: Record<Purpose, { kind: MailKind; subject: string; intro: string }> = {
  visibility: {
    kind: 'visibility_code',
    subject: 'Видимость пространств',
    intro: 'Код, чтобы изменить видимость пространств на устройствах:',
  },
  code_word: { kind: 'code_word_code', subject: 'Кодовое слово', intro: 'Код для нового кодового слова:' },
  phrase: { kind: 'phrase_code', subject: 'Скрытые чаты', intro: 'Код для фразы скрытых чатов:' },
};

export const spaceVisibilityRoutes = defineRoutes((api) => {
  api.get('/spaces/visibility', ({ core, account, deviceId }) => {
    const listedIds = listVisibleSpaceIds(core, account.id, deviceId);
    const allIds = listSpaceIds(core, account.id);
    const devices = listDeviceIds(core, account.id).map((id) => {
      const hiddenIds = getHiddenSpaceIds(core, id);
      return {
        deviceId: id,
        hiddenSpaceIds: listedIds.filter((spaceId) => hiddenIds.has(spaceId)).toSorted(),
        hasOtherVisibleSpaces: allIds.some(
          (spaceId) => !hiddenIds.has(spaceId) && !listedIds.includes(spaceId),
        ),
      };
    });
    return {
      email: account.email,
      hasCodeWord: !!findSecrets(core, account.id)?.codeWordHash,
      revealed: deviceId !== null && revealedDevices(core).has(deviceId),
      devices,
    };
  });

  api.post('/spaces/visibility/request-code', ({ core, account, body, deviceId }) => {
    const hidden = readHiddenSets(core, account.id, deviceId, body);
    assertVisibleSpaceLeft(core, account.id, hidden);
    const hasChanges = [...hidden].some(
      ([id, spaceIds]) => getHiddenSpaceIds(core, id).symmetricDifference(spaceIds).size > 0,
    );
    if (!hasChanges) throw visibilityError('SPACE_VISIBILITY_NO_CHANGES');
    return requestCode(core, account, { userId: account.id, purpose: 'visibility', hidden });
  });

  api.post('/spaces/visibility/code-word/request-code', ({ core, account }) =>
    requestCode(core, account, { userId: account.id, purpose: 'code_word' }),
  );

  api.post('/spaces/visibility/confirm', async ({ core, account, body }) => {
    const codeWord = optionalText(body, 'codeWord', { max: 200 })?.trim();
    if (codeWord && codeWord.length < MIN_CODE_WORD_LENGTH) throw fail(400, 'this code word is too short');
    const hash = codeWord ? await hashCodeWord(codeWord, generateSalt()) : null;
    const request = requireRequest(core, account.id, body, ['visibility', 'code_word']);
    const isFirstCodeWord = !findSecrets(core, account.id)?.codeWordHash;
    if (request.purpose === 'code_word' && !hash) throw fail(400, 'bad or missing field: codeWord');
    if (request.hidden) assertVisibleSpaceLeft(core, account.id, request.hidden);
    consumeCode(core, account.id, request.purpose, body);
    // A visibility change may include the first code word, but never replace one.
    if (hash && (request.purpose === 'code_word' || isFirstCodeWord)) {
      saveSecret(core, account.id, 'codeWordHash', hash);
    }
    if (!request.hidden) return;
    core.db.transaction(() => saveHiddenSets(core, request.hidden!));
    notifyVisibilityChanged(core, account.id, [...request.hidden.keys()]);
  });

  api.post('/spaces/visibility/unlock', async ({ core, account, body, deviceId }) => {
    const hourAgo = core.clock.now() - HOUR_MS;
    const recentTimes = (unlockTimes(core).get(account.id) ?? []).filter((time) => time > hourAgo);
    if (recentTimes.length >= MAX_UNLOCK_ATTEMPTS_PER_HOUR) throw fail(429, 'too many attempts');
    unlockTimes(core).set(account.id, [...recentTimes, core.clock.now()]);
    const stored = findSecrets(core, account.id)?.codeWordHash;
    const codeWord = text(body, 'codeWord', { max: 200 }).trim();
    const isCorrect = stored && isSameSecret(stored, await hashCodeWord(codeWord, stored.split(':')[0]!));
    if (!isCorrect || !deviceId) throw fail(403, 'wrong code word');
    if (revealedDevices(core).has(deviceId)) return;
    revealedDevices(core).add(deviceId);
    notifyVisibilityChanged(core, account.id, [deviceId], deviceId);
  });

  api.post('/spaces/visibility/lock', ({ core, account, deviceId }) => {
    if (deviceId && revealedDevices(core).delete(deviceId)) {
      // Also notifies this device, because it may show the spaces in several windows.
      notifyVisibilityChanged(core, account.id, [deviceId]);
    }
    return { locked: true };
  });

  api.get('/users/me/hidden-chats', ({ core, account }) => {
    const verifier = findSecrets(core, account.id)?.hiddenChatsVerifier;
    return { verifier: verifier ? JSON.parse(verifier) : null };
  });

  api.post('/spaces/visibility/hidden-chats/request-code', ({ core, account }) =>
    requestCode(core, account, { userId: account.id, purpose: 'phrase' }),
  );

  api.post('/spaces/visibility/hidden-chats/confirm', ({ core, account, body }) => {
    const verifier = flag(body, 'remove', false) ? null : readVerifier(body);
    requireRequest(core, account.id, body, ['phrase']);
    consumeCode(core, account.id, 'phrase', body);
    saveSecret(core, account.id, 'hiddenChatsVerifier', verifier);
  });
});

function visibilityError(errorCode: string, details: Record<string, unknown> = {}) {
  return fail(400, errorCode, { errorCode, ...details });
}

function requestCode(core: Core, account: Account, request: PendingRequest) {
  if (!account.email) throw visibilityError('EMAIL_REQUIRED');
  sendCode(core, request.purpose, account.id, { to: account.email, ...MAILS[request.purpose] });
  for (const [id, { userId, purpose }] of pendingRequests(core)) {
    if (userId === account.id && purpose === request.purpose) pendingRequests(core).delete(id);
  }
  const requestId = randomUUID();
  pendingRequests(core).set(requestId, request);
  return { requestId, email: account.email, resendAfterSeconds: core.switches.codeCooldownSeconds };
}

function requireRequest(core: Core, userId: string, body: Fields, purposes: Purpose[]) {
  const request = pendingRequests(core).get(text(body, 'requestId', { max: 100 }));
  if (!request || request.userId !== userId || !purposes.includes(request.purpose)) {
    throw visibilityError('SPACE_VISIBILITY_REQUEST_NOT_FOUND');
  }
  return request;
}

function consumeCode(core: Core, userId: string, purpose: Purpose, body: Fields) {
  checkCode(core, purpose, userId, text(body, 'code', { max: 20 }));
  pendingRequests(core).delete(text(body, 'requestId'));
}

function findSecrets(core: Core, userId: string) {
  return core.db.one<Secrets>('SELECT * FROM hiding_secrets WHERE userId = ?', userId);
}

function saveSecret(core: Core, userId: string, name: keyof Secrets, value: string | null) {
  core.db.run(
    `INSERT INTO hiding_secrets (userId, ${name}) VALUES (?, ?)
       ON CONFLICT (userId) DO UPDATE SET ${name} = excluded.${name}`,
    userId,
    value,
  );
}

/** Prefixes the hash with its salt. */
async function hashCodeWord(codeWord: string, salt: string) {
  return `${salt}:${hashLoginKey(await deriveLoginKey(codeWord, salt))}`;
}

function readVerifier(body: Fields) {
  const verifier = record(body, 'verifier');
  const json = JSON.stringify({ kdf: record(verifier, 'kdf'), hash: text(verifier, 'hash', { max: 500 }) });
  if (json.length > 2000) throw fail(400, 'bad or missing field: verifier');
  return json;
}

function listSpaceIds(core: Core, userId: string) {
  return core.db
    .all<{ spaceId: string }>('SELECT spaceId FROM space_members WHERE userId = ?', userId)
    .map(({ spaceId }) => spaceId);
}

function listDeviceIds(core: Core, userId: string) {
  return core.db
    .all<{ id: string }>('SELECT id FROM devices WHERE userId = ? ORDER BY createdAt', userId)
    .map(({ id }) => id);
}

function getHiddenSpaceIds(core: Core, deviceId: string) {
  const rows = core.db.all<{ spaceId: string }>(
    'SELECT spaceId FROM hidden_spaces WHERE deviceId = ?',
    deviceId,
  );
  return new Set(rows.map(({ spaceId }) => spaceId));
}

/**
 * Returns the complete hidden set of each device in the request. The requesting device can change only spaces
 * that it lists itself; the others stay hidden or visible as they are.
 */
function readHiddenSets(
  core: Core,
  userId: string,
  requestingDeviceId: string | null,
  body: Fields,
): HiddenSets {
  const ownDeviceIds = listDeviceIds(core, userId);
  const listedIds = new Set(listVisibleSpaceIds(core, userId, requestingDeviceId));
  return new Map(
    records(body, 'devices', 100).map((device) => {
      const deviceId = text(device, 'deviceId', { max: 100 });
      if (!ownDeviceIds.includes(deviceId)) throw fail(404, 'no such device');
      const requestedIds = new Set(texts(device, 'hiddenSpaceIds', 100)).intersection(listedIds);
      const unchangedIds = getHiddenSpaceIds(core, deviceId).difference(listedIds);
      return [deviceId, unchangedIds.union(requestedIds)];
    }),
  );
}

function assertVisibleSpaceLeft(core: Core, userId: string, hidden: HiddenSets) {
  const all = listSpaceIds(core, userId);
  for (const spaceIds of hidden.values()) {
    if (all.every((id) => spaceIds.has(id))) throw visibilityError('SPACE_VISIBILITY_NONE_LEFT');
  }
}

function saveHiddenSets(core: Core, hidden: HiddenSets) {
  for (const [deviceId, spaceIds] of hidden) {
    core.db.run('DELETE FROM hidden_spaces WHERE deviceId = ?', deviceId);
    for (const spaceId of spaceIds) {
      // The device may have been removed while the code was on its way.
      core.db.run(
        'INSERT INTO hidden_spaces (deviceId, spaceId) SELECT id, ? FROM devices WHERE id = ?',
        spaceId,
        deviceId,
      );
    }
  }
}

function notifyVisibilityChanged(core: Core, userId: string, changed: string[], exceptDeviceId?: string) {
  core.events.sendToAccount(userId, 'spaces.visibility_changed', { deviceIds: changed }, { exceptDeviceId });
}
