import { expect, test } from 'vitest';
import {
  formatContactLabel,
  getAvatarColor,
  getDisplayName,
  getMentionToken,
  getProfileInitials,
  rankPersonMatch,
  resolveAvatarUri,
  setDevicePhotoLookup,
} from './people';

test('names fall back to the username and the email address', () => {
  const ivan = { id: '1', displayName: '  ', username: 'ivan', email: 'i@x' };
  expect(getDisplayName(ivan)).toBe('ivan');
  expect(formatContactLabel(ivan)).toBe('ivan');
  expect(formatContactLabel(ivan, 'Ваня')).toBe('Ваня (@ivan)');
  const anna = { id: '2', email: 'anna.k@x.example' };
  expect(getMentionToken(anna)).toBe('anna.k');
  expect(getProfileInitials(anna)).toBe('AK');
  expect(getProfileInitials({ displayName: '🦊 лис' })).toBe('🦊Л');
  expect(getProfileInitials({ displayName: 'Ольга' })).toBe('ОЛ');
});

test('avatars have a stable colour and fall back to the phone book photo', () => {
  expect(['', 'a', 'ab'].map(getAvatarColor)).toEqual(['#FF6B6B', '#4ECDC4', '#9B59B6']);
  setDevicePhotoLookup((id) => (id === '1' ? 'phone-book' : null));
  expect(resolveAvatarUri({ id: '1', avatar: '', avatarUrl: 'url' })).toBe('');
  expect(resolveAvatarUri({ id: '1' })).toBe('phone-book');
  expect(resolveAvatarUri({ id: '2' })).toBeNull();
});

test.each([
  ['Pet', { id: '1', displayName: 'Peter' }, 'Петя', 1],
  ['пет', { id: '1', displayName: 'Peter' }, 'Петя', 0],
  ['Pet', { id: '1', displayName: 'John', username: 'peters_j' }, null, 2],
  ['ohn', { id: '1', displayName: 'John' }, null, null],
])('the query "%s" ranks %j with the alias %s as %s', (query, person, alias, rank) => {
  expect(rankPersonMatch(query, person, alias)).toBe(rank);
});
