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
