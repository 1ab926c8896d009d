import { expect, test, vi } from 'vitest';
import { useAppAlertStore } from '@/store/alert-store';
import { confirmOpenExternalLink } from './open-link';

vi.mock('expo-router', () => ({ router: {} }));
vi.mock('@/platform/links', () => ({ openUrl: async () => {} }));

test('links of a chat open unasked only once the user has said so', () => {
  const questions = () => useAppAlertStore.getState().queue;
  const press = (always: boolean) => {
    confirmOpenExternalLink('https://a.example', 'chat');
    questions().at(-1)!.buttons[1]!.onPress!(undefined, always);
  };
  press(false);
  press(true);
  confirmOpenExternalLink('https://a.example', 'chat');
  expect(questions()).toHaveLength(2);
});

test.each([
  ['https://bank.example@evil.example/a', 'https://evil.example/a'],
  ['https://evil.example\\.bank.example', 'https://evil.example/.bank.example'],
  ['https://Пример.рф/а?б', 'https://Пример.рф/а?б'],
])('the question before %s names its site', (link, shown) => {
  confirmOpenExternalLink(link);
  expect(useAppAlertStore.getState().queue.at(-1)!.message).toMatch(`${shown}\n`);
});
