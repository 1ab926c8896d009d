import { expect, test } from 'vitest';
import { setActiveAccountScope } from '@/session/account-scope';
import { isOwnReadEcho, noteOwnRead } from './read';

test('what one account has read is still to be told for the next one', () => {
  setActiveAccountScope('anna');
  noteOwnRead('shared-chat', '20');
  expect(isOwnReadEcho('shared-chat', '20')).toBe(true);
  expect(isOwnReadEcho('shared-chat', '21')).toBe(false);
  setActiveAccountScope('boris');
  expect(isOwnReadEcho('shared-chat', '20')).toBe(false);
});
