import { expect, test } from 'vitest';
import type { OpenGroup } from '@/features/groups/joining/open-groups';
import { LEGACY_SPACE_ID } from '@/model/types/spaces';
import type { LocalConversationRecord } from '@/storage/types';
import { listSpaceGroups } from './space-groups';

const chat = (conversationId: string, fields: object = {}) =>
  ({ conversationId, type: 'group', spaceId: 'studio', ...fields }) as LocalConversationRecord;
const openGroup = (id: string, fields: object = {}) =>
  ({ id, title: id, spaceId: 'studio', isChannel: false, ...fields }) as OpenGroup;

const sources = {
  joinedChats: [
    chat('plans', { myRole: 'OWNER' }),
    chat('family', { spaceId: null }),
    chat('secret'),
    chat('igor', { type: 'direct' }),
    chat('notes', { isSaved: true }),
    chat('news', { isChannel: true }),
    chat('plans'),
  ],
  openGroups: [
    openGroup('plans'),
    openGroup('secret'),
    openGroup('lunch'),
    openGroup('alerts', { isChannel: true }),
  ],
  secretIds: new Set(['secret']),
};

test.each([
  ['groups', 'studio', false, ['plans OWNER', 'lunch null']],
  ['channels', 'studio', true, ['news MEMBER', 'alerts null']],
  ['groups without a space', LEGACY_SPACE_ID, false, ['family MEMBER']],
])('%s: no duplicates, joined ones first, none from the hidden folder', (_, spaceId, isChannel, expected) => {
  const groups = listSpaceGroups(spaceId, isChannel, sources);
  expect(groups.map(({ id, myRole }) => `${id} ${myRole}`)).toEqual(expected);
});
