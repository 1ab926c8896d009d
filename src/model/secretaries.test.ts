import { expect, test } from 'vitest';
import { effectiveSecretary } from './secretaries';
import { LEGACY_SPACE_ID } from './types/spaces';

const rule = (botUserId: string | null, scope: { spaceId?: string; conversationId?: string } = {}) => ({
  botUserId,
  spaceId: null,
  conversationId: null,
  ...scope,
});

test.each([
  [[], null],
  [[rule('any')], { botUserId: 'any', from: 'default' }],
  [[rule('any'), rule('space', { spaceId: LEGACY_SPACE_ID })], { botUserId: 'space', from: 'space' }],
  [[rule('any'), rule(null, { conversationId: 'chat' })], { botUserId: null, from: 'chat' }],
  [[rule('other', { spaceId: 'other' }), rule('elsewhere', { conversationId: 'elsewhere' })], null],
])('with the rules %j, a chat in the global space is answered by %j', (rules, found) => {
  expect(effectiveSecretary(rules, { conversationId: 'chat' })).toEqual(found);
});
