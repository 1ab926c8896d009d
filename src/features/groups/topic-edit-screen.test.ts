// @vitest-environment jsdom
import { act, createElement, type ReactNode } from 'react';
import { expect, test, vi } from 'vitest';
import { openPage } from '../../../tests/helpers/page';

const api = vi.hoisted(() => ({
  updateGroupTopic: vi.fn(async (_chatId: string, id: string, change: object) => ({
    id,
    title: 'Тема',
    ...change,
  })),
  createGroupTopic: vi.fn(),
  listGroupTopics: vi.fn(async (): Promise<object[]> => []),
}));
const navigation = vi.hoisted(() => ({ isFocused: true, goBack() {} }));
vi.mock('@/api/group-topics-api', () => api);
vi.mock('@expo/vector-icons/Feather', () => ({ default: () => null }));
vi.mock('@/ui/cards', () => ({ Card: ({ children }: { children: ReactNode }) => children }));
vi.mock('react-native-safe-area-context', () => import('../../../tests/helpers/safe-area'));
vi.mock('expo-router', () => ({
  useIsFocused: () => navigation.isFocused,
  useLocalSearchParams: () => ({ chatId: 'chat', topicId: 'topic' }),
}));
vi.mock('@/ui/back-button', () => ({ useGoBack: () => navigation.goBack }));
vi.mock('@/ui/theme/platform-theme', () => ({}));
vi.mock('@/features/communities/forms/form-screen', () => ({
  FormScreen: ({ headerRight, children }: { headerRight: ReactNode; children: ReactNode }) =>
    createElement('div', null, headerRight, children),
}));
vi.mock('./topics/topic-icon', () => ({ TopicIcon: () => null }));

const { show } = openPage();
const click = (role: string, name: string) => {
  const elements = [...document.querySelectorAll<HTMLElement>(`[role=${role}]`)];
  return act(async () =>
    elements.find(({ ariaLabel, textContent }) => (ariaLabel ?? textContent) === name)?.click(),
  );
};

test('after a reload, a new icon is saved without the name, which may still be encrypted', async () => {
  const { TopicEditScreen } = await import('./topic-edit-screen');
  api.listGroupTopics.mockResolvedValue([{ id: 'topic', title: 'Тема', iconEmoji: null }]);
  await act(async () => show(createElement(TopicEditScreen)));
  await click('radio', '👍');
  await click('button', 'Сохранить');
  expect(api.updateGroupTopic.mock.calls).toEqual([['chat', 'topic', { iconEmoji: '👍' }]]);
  expect(api.createGroupTopic).not.toHaveBeenCalled();
});

test('a user who opens another screen while a topic is being saved leaves the form when they return', async () => {
  const { TopicEditScreen } = await import('./topic-edit-screen');
  await act(async () => show(createElement(TopicEditScreen)));
  await click('radio', '🔥');
  Object.assign(navigation, { isFocused: false, goBack: vi.fn() });
  await click('button', 'Сохранить');
  expect(navigation.goBack).not.toHaveBeenCalled();
  navigation.isFocused = true;
  await act(async () => show(createElement(TopicEditScreen)));
  expect(navigation.goBack).toHaveBeenCalledTimes(1);
});
