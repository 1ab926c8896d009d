import { expect, test } from 'vitest';
import type { ConversationDetail, ConversationMember } from '@/model/types/chats';
import { EMPTY_PEOPLE } from '../contract';
import { peopleOf, updatePeople } from './use-chat-people';

const member = (userId: string, displayName: string, role = 'MEMBER') =>
  ({ userId, role, user: { id: userId, displayName, username: userId } }) as ConversationMember;
const group = (...members: ConversationMember[]) =>
  peopleOf({ type: 'group', members } as ConversationDetail, new Map(), new Map([['anna', 'Редактор']]));

test('a chat that is loaded again changes only what is new about its people', () => {
  const first = updatePeople(EMPTY_PEOPLE, group(member('anna', 'Анна'), member('boris', 'Борис', 'OWNER')));
  expect(first.tags).toMatchObject({ anna: { text: 'Редактор' }, boris: { text: 'Владелец' } });
  expect(updatePeople(first, group(member('anna', 'Анна'), member('boris', 'Борис', 'OWNER')))).toBe(first);

  const renamed = updatePeople(first, group(member('anna', 'Аня')));
  expect(renamed.names).toEqual({ anna: 'Аня', boris: 'Борис' });
  expect(renamed.avatars).toBe(first.avatars);
});
