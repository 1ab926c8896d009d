import { expect, test } from 'vitest';
import type { SpaceMember } from '@/model/types/spaces';
import { initialSpaceBotRights, memberMatchesQuery } from './space-rules';

const ALL = ['manage_members', 'manage_groups', 'message_members'];

test.each([
  ['a bot that does not say which rights it needs starts with all', { role: 'MEMBER' }, ALL],
  ['a bot that requests no rights starts without any', { role: 'MEMBER', botRequestedRights: [] }, []],
  [
    'an admin without rights does not get those it requests',
    { role: 'ADMIN', botRequestedRights: ['manage_groups'] },
    [],
  ],
  ['an admin keeps its rights', { role: 'ADMIN', botRights: ['manage_groups'] }, ['manage_groups']],
] as const)('%s', (_, member, rights) => {
  expect(initialSpaceBotRights(member as unknown as SpaceMember)).toEqual(rights);
});

test.each([
  ['  МАРИ ', true],
  ['vetrova', true],
  ['тётя', true],
  ['пётр', false],
])('searching the members for %j finds Marina: %s', (query, isFound) => {
  const member = { user: { displayName: 'Марина', username: 'm_vetrova' } } as SpaceMember;
  expect(memberMatchesQuery(member, 'Тётя Мара', query)).toBe(isFound);
});
