import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setDecoyMode, setOwnUserId } from '@/core/current-account';
import { encryptGroupTitle } from '@/crypto/metadata';
import { settings } from '@/settings';

vi.mock('@/crypto/metadata');
vi.mock('@/storage/device-state', () => ({ getLocalDeviceState: async () => ({ deviceId: 'own' }) }));

/**
 * Every request allowed while the decoy chats are displayed, by the function that sends it: requests for the
 * session itself, and those that finish what the real user started. Actions available behind the decoy PIN do
 * not belong here.
 */
const ALLOWED_REQUESTS = {
  'attachments-api createAttachmentSession': 'POST /conversations/id/attachments',
  'attachments-api getPartUrls': 'GET /attachments/id/part-urls?from=id&to=id',
  'attachments-api getAttachmentStatus': 'GET /attachments/id/status',
  'attachments-api completeAttachment': 'POST /attachments/id/complete',
  'attachments-api abortAttachment': 'POST /attachments/id/abort',
  'attachments-api deleteStoredAttachment': 'DELETE /attachments/id',
  'attachments-api forwardAttachment': 'POST /attachments/id/forward',
  'attachments-api getStreamUpload': 'GET /attachments/id/stream-upload',
  'auth-service me': 'GET /auth/me',
  'auth-service refresh': 'POST /auth/refresh',
  'auth-service revokeThisDeviceSession': 'DELETE /devices/own',
  'auth-service revokeSessionInBackground': 'DELETE /devices/id',
  'conversations-api updateConversationPrefs': 'PATCH /conversations/id/prefs',
  'messages-api sendMessage': 'POST /conversations/id/messages',
  'messages-api editMessage': 'PATCH /conversations/id/messages/id',
  'messages-api deleteMessage': 'DELETE /conversations/id/messages/id',
  'messages-api setMessageReaction': 'PUT /conversations/id/messages/id/reactions',
  'messages-api removeMessageReaction': 'DELETE /conversations/id/messages/id/reactions?attachmentId=id',
  'messages-api markConversationRead': 'POST /conversations/id/read',
};

/**
 * How often each file uses an option that allows a request in decoy mode. The files outside this folder
 * handle keys, push tokens and the check for a new version.
 */
const ALLOWED_COUNTS = {
  'api/attachments-api.ts': 8,
  'api/auth-service.ts': 4,
  'api/conversations-api.ts': 1,
  'api/messages-api.ts': 6,
  'crypto/account-client.ts': 3,
  'features/updates/app-version.ts': 1,
  'session/notifications.ts': 2,
};

/** Asynchronous functions that send no request. */
const WITHOUT_REQUESTS = [
  'auth-service getThisDeviceId',
  'profile-cache hydrateProfileCache',
  'profile-cache loadAvatarFullCached',
];

const ID = '0b3f6c1e-5d0a-4c58-9c7e-3f0a1d2b4c5d';

/** Arguments for functions that send no request when called with ids only. */
const ARGUMENTS: Record<string, unknown[]> = {
  revokeThisDeviceSession: [],
  saveSecretaries: [{ paused: false, rules: [] }],
  upgradeGroupMetadataIfNeeded: [
    { id: ID, type: 'group', e2eKeyVersion: 1, titleCiphertext: 'sealed', myRole: 'OWNER' },
  ],
  waitMiniAppAnswered: [ID],
};

type Send = () => unknown;

/** Returns all functions exported by the modules of this folder. */
async function listFunctions(): Promise<[name: string, send: Send][]> {
  const files = readdirSync(import.meta.dirname).filter((file) => /^[\w-]+\.ts$/.test(file));
  const functionsByModule = await Promise.all(
    files.map(async (file) => {
      const module = file.slice(0, -3);
      const exported = Object.entries<unknown>(await import(/* @vite-ignore */ `./${module}`));
      // Some modules export an object of functions, such as `authService`.
      const functions = exported.flatMap(([name, value]) =>
        value && typeof value === 'object' ? Object.entries(value) : [[name, value] as const],
      );
      return functions.flatMap(([name, value]): [string, Send][] =>
        typeof value === 'function'
          ? [[`${module} ${name}`, () => value(...(ARGUMENTS[name] ?? Array(5).fill(ID)))]]
          : [],
      );
    }),
  );
  return functionsByModule.flat();
}

let sent: string[] = [];

beforeEach(() => {
  vi.stubGlobal('fetch', async (url: string, { method }: RequestInit) => {
    sent.push(`${method} ${url.slice(settings.apiBaseUrl.length).replaceAll(ID, 'id')}`);
    return Response.json({});
  });
  vi.mocked(encryptGroupTitle).mockResolvedValue({ titleCiphertext: '', metadataCryptoFormat: 'KEY_V2' });
  setOwnUserId('anna');
});
afterEach(() => {
  setDecoyMode(false);
  setOwnUserId(null);
  vi.unstubAllGlobals();
});

/** Calls the function and returns the requests it sends, or null if it is synchronous. */
async function recordRequests(send: Send): Promise<string | null> {
  sent = [];
  const result = send();
  if (!(result instanceof Promise)) return null;
  await result.catch(() => {}); // the stubbed responses are empty
  return sent.join(', ');
}

test('only the listed requests leave the device behind the decoy PIN', async () => {
  const allowed: Record<string, string> = {};
  const withoutRequests: string[] = [];
  for (const [name, send] of await listFunctions()) {
    setDecoyMode(true);
    const requests = await recordRequests(send);
    if (requests) allowed[name] = requests;
    setDecoyMode(false);
    if ((await recordRequests(send)) === '') withoutRequests.push(name);
  }
  expect(allowed).toEqual(ALLOWED_REQUESTS);
  expect(withoutRequests, 'add arguments that make it send a request').toEqual(WITHOUT_REQUESTS);
});

test('no other request is marked to pass in decoy mode', () => {
  const source = path.resolve(import.meta.dirname, '..');
  const counts = readdirSync(source, { recursive: true, encoding: 'utf8' })
    .filter((file) => /\.tsx?$/.test(file) && !file.includes('.test.') && file !== 'session/api-client.ts')
    .map((file) => {
      const code = readFileSync(path.join(source, file), 'utf8').replace(/^import [^;]*;/gm, '');
      return [file, code.match(/\b(AUTH_IN_DECOY_MODE|isAllowedInDecoyMode)\b/g)?.length ?? 0] as const;
    });
  expect(Object.fromEntries(counts.filter(([, count]) => count > 0))).toEqual(ALLOWED_COUNTS);
});
