import { beforeEach, expect, test, vi } from 'vitest';
import { signInSomebodyNew } from '@/storage/test-records';
import { findLinkedProfile, knownLinkedProfile } from './linked-profiles';

const PERSON = { id: 'p', displayName: 'Игорь', username: 'Igor', email: '', avatar: null, isOnline: false };
const CHANNEL = { id: 'c', type: 'group', isChannel: true, titleCiphertext: 'sealed for others' };

const asked: string[] = [];
let answers: Record<string, object>;
vi.mock('@/session/api-client', async (original) => ({
  ...(await original<typeof import('@/session/api-client')>()),
  apiClient: {
    async get(path: string) {
      asked.push(path);
      const answer = Object.entries(answers).find(([part]) => path.includes(part))?.[1];
      if (!answer) throw new Error('nobody');
      return answer;
    },
  },
}));

beforeEach(() => {
  asked.length = 0;
  answers = {};
  signInSomebodyNew();
});

test('a name is a person before it is a channel, and known people are asked for again', async () => {
  answers = { 'public-profile': { user: PERSON }, 'by-channel-username': CHANNEL };
  expect(await findLinkedProfile('igor')).toMatchObject({ profile: { id: 'p' } });
  answers = {};
  expect(await findLinkedProfile('igor')).toMatchObject({ profile: { id: 'p' } });
  expect(asked).toHaveLength(2);
});

test('a channel whose title stays shut is called by its name, and asked for once', async () => {
  answers = { 'by-channel-username': CHANNEL };
  const found = { channel: { id: 'c' }, title: 'news', description: null };
  expect(await findLinkedProfile('news')).toMatchObject(found);
  expect(await findLinkedProfile('news')).toMatchObject(found);
  expect(asked).toHaveLength(2);
});

test('a failure is forgotten, and so is everybody with the next account', async () => {
  expect(await findLinkedProfile('igor')).toBeNull();
  answers = { 'public-profile': { user: PERSON } };
  expect(await findLinkedProfile('igor')).not.toBeNull();
  signInSomebodyNew();
  expect(knownLinkedProfile('igor')).toBeUndefined();
});
