import { beforeEach, expect, test, vi } from 'vitest';
import { ApiError } from '@/session/api-client';
import { signInNewUser } from '@/storage/test-fixtures';
import { findLinkedProfile, getCachedLinkedProfile } from './linked-profiles';

const PERSON = { id: 'p', displayName: 'Игорь', username: 'Igor', email: '', avatar: null, isOnline: false };
const CHANNEL = { id: 'c', type: 'group', isChannel: true, titleCiphertext: 'sealed for others' };

const requestedPaths: string[] = [];
let responses: Record<string, object>;
vi.mock('@/session/api-client', async (original) => ({
  ...(await original<typeof import('@/session/api-client')>()),
  apiClient: {
    async get(path: string) {
      requestedPaths.push(path);
      const response = Object.entries(responses).find(([part]) => path.includes(part))?.[1];
      if (!response) throw new ApiError(404);
      if (response instanceof Error) throw response;
      return response;
    },
  },
}));

beforeEach(() => {
  requestedPaths.length = 0;
  responses = {};
  signInNewUser();
});

test('a username is looked up as a person before a channel, and stays known if a new lookup fails', async () => {
  responses = { 'public-profile': { user: PERSON }, 'by-channel-username': CHANNEL };
  expect(await findLinkedProfile('igor')).toMatchObject({ profile: { id: 'p' } });
  responses = {};
  expect(await findLinkedProfile('igor')).toMatchObject({ profile: { id: 'p' } });
  expect(requestedPaths).toHaveLength(2);
});

test('a channel whose title cannot be decrypted is shown by its username, and looked up once', async () => {
  responses = { 'by-channel-username': CHANNEL };
  const found = { channel: { id: 'c' }, title: 'news', description: null };
  expect(await findLinkedProfile('news')).toMatchObject(found);
  expect(await findLinkedProfile('news')).toMatchObject(found);
  expect(requestedPaths).toHaveLength(2);
});

test('if the request for a person is lost, the lookup fails instead of finding nobody', async () => {
  responses = { 'public-profile': new TypeError('Network request failed') };
  await expect(findLinkedProfile('igor')).rejects.toThrow('Network request failed');
});

test('a failed lookup is not remembered, and the next account starts without known profiles', async () => {
  expect(await findLinkedProfile('igor')).toBeNull();
  responses = { 'public-profile': { user: PERSON } };
  expect(await findLinkedProfile('igor')).not.toBeNull();
  signInNewUser();
  expect(getCachedLinkedProfile('igor')).toBeUndefined();
});
