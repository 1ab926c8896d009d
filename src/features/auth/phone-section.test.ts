// @vitest-environment jsdom
import { act, createElement, type ReactNode } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { writeReloadItem } from '@/core/reload-state';
import type { SessionUser } from '@/model/types/session';
import { useAuthStore } from '@/store/auth-store';
import { openPage } from '../../../tests/helpers/page';
import { PhoneSection } from './phone-section';

vi.mock('@/ui/modal-card', () => ({ ModalCard: ({ children }: { children: ReactNode }) => children }));
vi.mock('@expo/vector-icons/Feather', () => ({ default: () => null }));
vi.mock('@/ui/theme/platform-theme', () => ({}));
vi.mock('./confirm-sign-out', () => ({ confirmSignOut() {} }));

const { show } = openPage();
const Page = () => createElement(PhoneSection, { user: useAuthStore((state) => state.user)! });
const field = () => document.querySelector('input')!;
const pageText = () => document.body.textContent;

const type = (newText: string) =>
  act(() => {
    const set = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!;
    set.call(field(), newText);
    field().dispatchEvent(new Event('input', { bubbles: true }));
  });

beforeEach(() => sessionStorage.clear());

test('editing a number right after it was confirmed does not reopen the call dialog', async () => {
  const call = { callPhone: '78000000000', callPhonePretty: '8 800 000-00-00', nextRetryAfterSeconds: 60 };
  writeReloadItem('profile-call', { by: null, value: { phone: '+7 900 000-00-01', call } });
  useAuthStore.setState({
    user: { phone: '+79000000001', phoneVerified: false } as SessionUser,
    confirmPhone: async () => {
      useAuthStore.setState({ user: { phone: '+79000000001', phoneVerified: true } as SessionUser });
      return true;
    },
  });
  show(createElement(Page));
  expect(pageText()).toContain('Ждём ваш звонок');
  // Plain hyphens: the number may be copied and sent to others.
  expect(pageText()).toContain('8 800 000-00-00');
  const buttons = [...document.querySelectorAll<HTMLElement>('[role="button"]')];
  await act(async () => buttons.find(({ textContent }) => textContent?.includes('Я позвонил'))!.click());
  expect(pageText()).toContain('Номер подтверждён');

  type('+7 900 000-00-0');
  expect(pageText()).toContain('Нажмите «Подтвердить»');
  expect(pageText()).not.toContain('Ждём ваш звонок');
});

test('clearing the field restores the saved number on blur', () => {
  useAuthStore.setState({ user: { phone: '+79000000001', phoneVerified: true } as SessionUser });
  show(createElement(Page));
  const savedValue = field().value;
  type('');
  act(() => void field().dispatchEvent(new FocusEvent('focusout', { bubbles: true })));
  expect([savedValue, field().value]).toEqual(['+7 (900) 000-00-01', savedValue]);
});
