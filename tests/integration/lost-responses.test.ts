import { randomUUID } from 'node:crypto';
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { callApi, signIn } from '../helpers/api-user.ts';
import { startServer, type TestServer } from '../helpers/server.ts';

let server: TestServer;
let folder: string;
let anna: Awaited<ReturnType<TestServer['createAccount']>>;

beforeAll(async () => {
  server = await startServer();
  server.core.switches.codeCooldownSeconds = 0;
  folder = mkdtempSync(path.join(tmpdir(), 'kestrup-lost-'));
  vi.stubEnv('EXPO_PUBLIC_API_URL', server.url);
  vi.stubEnv('KESTRUP_TEST_DATABASES', folder);
  const { useAuthStore } = await import('@/store/auth-store');
  const { ensureDeviceRegistered } = await import('@/crypto/device-registration');
  anna = await server.createAccount();
  await useAuthStore.getState().login(anna.email, anna.password!);
  await ensureDeviceRegistered();
});
afterAll(async () => {
  await server.close();
  rmSync(folder, { recursive: true, force: true });
});

const IMAGE =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M/wHwAEBgIApD5fRAAAAABJRU5ErkJggg==';

interface RepeatableAction {
  perform(): Promise<unknown>;
  /** Returns whether the server has performed it. */
  isDone(): Promise<unknown>;
  /** The request whose response is lost. By default, the first one. */
  path?: string;
}

const createChild = () => server.createAccount({ birthday: '2015-04-01' });

async function linkNewChild(parent: Parameters<typeof callApi>[0]) {
  const { email, userId } = await createChild();
  await callApi(parent, 'POST /parental/children/link/request-code', { email });
  await callApi(parent, 'POST /parental/children/link', { email, code: await server.getMailedCode(email) });
  return userId;
}

const ACTIONS: Record<string, () => Promise<RepeatableAction>> = {
  'a session is ended': async () => {
    const auth = await import('@/api/auth-service');
    const { deviceId } = await signIn(server, anna);
    return {
      perform: () => auth.revokeDeviceSession(deviceId),
      isDone: async () => (await auth.listDeviceSessions()).every(({ id }) => id !== deviceId),
    };
  },
  'all other sessions are ended': async () => {
    const auth = await import('@/api/auth-service');
    await signIn(server, anna);
    return {
      perform: () => auth.revokeOtherDeviceSessions(),
      isDone: async () => (await auth.listDeviceSessions()).length === 1,
    };
  },
  'a child is linked': async () => {
    const { linkExistingChild, listChildren, requestLinkCode } = await import('@/api/parental-api');
    const { recoverOwnChild } = await import('@/features/privacy/parental/recover-own-child');
    const { email, userId } = await createChild();
    await requestLinkCode(email);
    const code = await server.getMailedCode(email);
    return {
      perform: () => recoverOwnChild(linkExistingChild(email, code), email.toUpperCase()),
      isDone: async () => (await listChildren()).children.some(({ user }) => user.id === userId),
    };
  },
  'a child is unlinked': async () => {
    const { listChildren, unlinkChild } = await import('@/api/parental-api');
    const childId = await linkNewChild(await signIn(server, anna));
    return {
      perform: () => unlinkChild(childId),
      isDone: async () => (await listChildren()).children.every(({ user }) => user.id !== childId),
    };
  },
  'a second parent leaves': async () => {
    const { listChildren, removeGuardian } = await import('@/api/parental-api');
    const boris = await signIn(server);
    const childId = await linkNewChild(boris);
    await callApi(boris, `POST /parental/children/${childId}/guardians`, { userIds: [anna.userId] });
    return {
      perform: () => removeGuardian(childId, anna.userId),
      isDone: async () => (await listChildren()).children.every(({ user }) => user.id !== childId),
    };
  },
  'the phrase for hidden chats is saved': async () => {
    const { requestHiddenChatsPhraseCode } = await import('@/api/space-visibility-api');
    const { useHiddenChatsStore } = await import('@/store/hidden-chats-store');
    const { load, setPhraseWithCode, verifyPhrase } = useHiddenChatsStore.getState();
    const phrase = `сад ${randomUUID()}`;
    const { requestId } = await requestHiddenChatsPhraseCode();
    const code = await server.getMailedCode(anna.email);
    return {
      perform: () => setPhraseWithCode(requestId, code, phrase),
      isDone: async () => (await load()) && (await verifyPhrase(phrase)),
    };
  },
  'a code for the phrase is mailed': async () => {
    const { requestHiddenChatsPhraseCode } = await import('@/api/space-visibility-api');
    const { useHiddenChatsStore } = await import('@/store/hidden-chats-store');
    // For a minute after a code was mailed, the server refuses another request. The retry must succeed
    // nevertheless.
    await server.control('POST', '/clock', { advanceMs: 61_000 });
    server.core.switches.codeCooldownSeconds = 60;
    let requestId = '';
    return {
      perform: async () => {
        ({ requestId } = await requestHiddenChatsPhraseCode());
      },
      async isDone() {
        server.core.switches.codeCooldownSeconds = 0;
        const code = await server.getMailedCode(anna.email);
        await useHiddenChatsStore.getState().setPhraseWithCode(requestId, code, 'морской бриз');
        return true;
      },
    };
  },
  'the code word for hidden spaces is saved': async () => {
    const { confirmSpaceVisibility, requestSpaceCodeWordCode } = await import('@/api/space-visibility-api');
    const { unlockHiddenSpaces } = await import('@/features/spaces/space-visibility');
    const codeWord = randomUUID();
    const { requestId } = await requestSpaceCodeWordCode();
    const code = await server.getMailedCode(anna.email);
    return {
      perform: () => confirmSpaceVisibility(requestId, code, codeWord),
      isDone: () => unlockHiddenSpaces(codeWord).then(() => true),
    };
  },
  'a new email address is confirmed': async () => {
    const { authService } = await import('@/api/auth-service');
    const email = `${randomUUID()}@example.com`;
    await authService.requestEmailChange(email);
    const code = await server.getMailedCode(email);
    return {
      perform: () => authService.confirmEmailChange(code),
      isDone: async () => (await authService.me()).user.email === email,
    };
  },
  'a user leaves a group': async () => {
    const chats = await import('@/api/conversations-api');
    const boris = await signIn(server);
    const { conversation } = await callApi(boris, 'POST /conversations/group', { memberIds: [anna.userId] });
    return {
      perform: () => chats.removeConversationMember(conversation.id, anna.userId),
      isDone: () =>
        chats.getConversation(conversation.id).then(
          () => false,
          () => true,
        ),
    };
  },
  'a group is created': async () => {
    const chats = await import('@/api/conversations-api');
    const chatCount = (await chats.getConversations()).length;
    return {
      perform: () => chats.createGroupConversation({ title: 'Поход', memberIds: [] }),
      isDone: async () => (await chats.getConversations()).length === chatCount + 1,
    };
  },
  'a group is joined by its link': async () => {
    const { acceptGroupInviteLink } = await import('@/api/group-invites-api');
    const { getConversationMembers } = await import('@/api/conversations-api');
    const boris = await signIn(server);
    const { conversation } = await callApi(boris, 'POST /conversations/group', { memberIds: [] });
    const { token } = await callApi(boris, `GET /conversations/${conversation.id}/invite-link`);
    return {
      perform: async () => expect(await acceptGroupInviteLink(token)).toBe('joined'),
      isDone: async () => (await getConversationMembers(conversation.id)).length === 2,
    };
  },
  'an invitation to a space is accepted': async () => {
    const { acceptSpaceJoinRequest } = await import('@/api/space-invites-api');
    const { getSpaces, removeSpaceMember } = await import('@/api/spaces-api');
    // Users can only join a limited number of spaces.
    for (const { id, isLegacy } of await getSpaces()) if (!isLegacy) await removeSpaceMember(id, anna.userId);
    const boris = await signIn(server);
    const { id } = await callApi(boris, 'POST /spaces', {});
    await callApi(boris, `POST /spaces/${id}/members`, { userId: anna.userId });
    const [request] = await callApi(boris, 'GET /space-join-requests/mine');
    return {
      perform: () => acceptSpaceJoinRequest(request.id),
      isDone: async () => (await getSpaces()).some((space) => space.id === id),
    };
  },
  'a bot is added to a space': async () => {
    const { createSpace, getSpaceMembers, inviteSpaceMember } = await import('@/api/spaces-api');
    const { id } = await createSpace('Театр');
    const { userId } = await server.people.create({ bot: {} });
    return {
      perform: () => inviteSpaceMember(id, userId),
      isDone: async () => (await getSpaceMembers(id)).some((member) => member.userId === userId),
    };
  },
  'another device is signed in by QR code': async () => {
    const { authService } = await import('@/api/auth-service');
    const { token } = await authService.qrLoginCreate();
    return {
      perform: () => authService.qrLoginConfirm(token),
      isDone: async () => (await authService.qrLoginStatus(token)).status === 'confirmed',
    };
  },
  'a forgotten password is reset': async () => {
    const { authService } = await import('@/api/auth-service');
    const boris = await server.createAccount();
    const { email } = boris;
    await authService.requestPasswordReset({ email });
    await authService.verifyEmail({ email, code: await server.getMailedCode(email) });
    return {
      path: '/auth/password/reset',
      perform: () => authService.resetPassword({ email, newPassword: 'new password' }),
      isDone: () => signIn(server, { ...boris, password: 'new password' }),
    };
  },
  'a sticker is saved': async () => {
    const stickers = await import('@/api/stickers-api');
    const { id } = await stickers.createPack('Пожар');
    return {
      perform: () => stickers.addSticker(id, IMAGE, '🔥'),
      isDone: async () => (await stickers.fetchPack(id)).stickers.length === 1,
    };
  },
};

test.each(Object.entries(ACTIONS))('%s even if the response is lost', async (_what, prepare) => {
  const dropResponses = (count: number, path?: string) =>
    server.control('PATCH', '/switches', { failNext: { count, status: 'drop', path } });
  const { perform, isDone, path } = await prepare();
  await dropResponses(1, path);
  await perform();
  expect(await isDone()).toBeTruthy();

  // If the connection stays lost for longer, the action fails for the user although the server has performed
  // it. Trying again must succeed.
  const secondAction = await prepare();
  await dropResponses(99);
  await expect(secondAction.perform()).rejects.toThrow();
  await server.control('PATCH', '/switches', { failNext: null });
  await secondAction.perform();
  expect(await secondAction.isDone()).toBeTruthy();
});

test('a deletion fails if the server does not know its path', async () => {
  const { unlinkChild } = await import('@/api/parental-api');
  await server.control('PATCH', '/switches', { missing: ['/parental'] });
  await expect(unlinkChild('x')).rejects.toMatchObject({ status: 404 });
  await server.control('PATCH', '/switches', { missing: [] });
});

/** Number of direct calls of `apiClient.delete` in each file. For these, a 404 may be a real error. */
const DIRECT_DELETE_CALLS = {
  'api/auth-service.ts': 1, // deletes this session, without which the request cannot be repeated
  'api/contacts-api.ts': 1, // returns how many contacts were deleted
  'api/messages-api.ts': 2, // queued if there is no response, and reverted if they are rejected
  'api/scheduled-api.ts': 1, // the message may already have been sent
  'session/ensure-deleted.ts': 1,
  'session/notifications.ts': 1, // followed by the deletion of this session
};

test('all other deletions accept a 404 as success', () => {
  const source = path.resolve(import.meta.dirname, '../../src');
  const callCounts = readdirSync(source, { recursive: true, encoding: 'utf8' })
    .filter((file) => /\.tsx?$/.test(file) && !file.includes('.test.'))
    .map((file) => {
      const code = readFileSync(path.join(source, file), 'utf8');
      return [file, code.match(/apiClient\.delete[(<]/g)?.length ?? 0] as const;
    });
  expect(Object.fromEntries(callCounts.filter(([, count]) => count > 0))).toEqual(DIRECT_DELETE_CALLS);
});
