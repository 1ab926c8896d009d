import { expect, test } from 'vitest';
import { LEGACY_SPACE_ID, type SpaceMember } from '@/model/types/spaces';
import { countSpaceGroups, firstChosenSpaceRights, isMemberFound } from './space-rules';

test('a group that is listed twice counts once, and one without a space belongs to the global one', () => {
  const chats = [
    { id: 'plans', spaceId: 'studio' },
    { id: 'news', spaceId: 'studio', isChannel: true },
    { id: 'plans', spaceId: 'studio', isChannel: false },
    { id: 'family' },
  ];
  expect(countSpaceGroups('studio', chats)).toEqual({ groups: 1, channels: 1 });
  expect(countSpaceGroups(LEGACY_SPACE_ID, chats)).toEqual({ groups: 1, channels: 0 });
});

const ALL = ['manage_members', 'manage_groups', 'message_members'];

test.each([
  ['a bot without wishes', { role: 'MEMBER' }, ALL],
  ['a bot that wants nothing', { role: 'MEMBER', botRequestedRights: [] }, []],
  ['an admin without rights', { role: 'ADMIN', botRequestedRights: ['manage_groups'] }, []],
  ['an admin', { role: 'ADMIN', botRights: ['manage_groups'] }, ['manage_groups']],
] as const)('%s', (_, member, rights) => {
  expect(firstChosenSpaceRights(member as unknown as SpaceMember)).toEqual(rights);
});

test.each([
  ['  МАРИ ', true],
  ['vetrova', true],
  ['тётя', true],
  ['пётр', false],
])('looking for %j', (query, isFound) => {
  const member = { user: { displayName: 'Марина', username: 'm_vetrova' } } as SpaceMember;
  expect(isMemberFound(member, 'Тётя Мара', query)).toBe(isFound);
});
