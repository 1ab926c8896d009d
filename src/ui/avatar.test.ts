// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { emitChannelEvent } from '@/session/server-events';
import { openPage } from '../../tests/helpers/page';
import { Avatar } from './avatar';

vi.mock('@expo/vector-icons/Feather', () => ({ default: () => null }));
vi.mock('./glyphs', () => ({}));
vi.mock('./theme/platform-theme', () => ({}));
vi.mock('expo-image', () => ({
  Image: ({ source, onError }: { source: string; onError(): void }) =>
    createElement('img', { src: source, onError }),
}));

const { show } = openPage();

test('an avatar that fails to load is replaced by the initials until the connection is back', () => {
  show(createElement(Avatar, { name: 'Анна Мост', uri: 'blob:1' }));
  const image = () => document.querySelector('img');
  act(() => void image()!.dispatchEvent(new Event('error')));
  expect([image(), document.body.textContent]).toEqual([null, 'АМ']);
  act(() => emitChannelEvent('connected', undefined));
  expect([image()?.src, document.body.textContent]).toEqual(['blob:1', '']);
});
