// @vitest-environment jsdom
import { act, createElement } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { authService } from '@/api/auth-service';
import { writeReloadItem } from '@/core/reload-state';
import { ApiError } from '@/session/api-client';
import { openPage } from '../../../tests/helpers/page';
import { EmailCodeStep } from './email-code-step';
import { EmailSection } from './email-section';
import { useCountdown } from './use-countdown';

vi.mock('./brand-lockup', () => ({}));
vi.mock('@expo/vector-icons/Feather', () => ({ default: () => null }));
vi.mock('@/ui/theme/platform-theme', () => ({}));
vi.mock('expo-router', () => ({ useRouter: () => ({}), useCanGoBack: () => false }));

const { show } = openPage();
const cooldownBody = { errorCode: 'EMAIL_CODE_COOLDOWN', retryAfterSeconds: 43 };
const requestCode = vi.fn(() => Promise.reject(new ApiError(429, cooldownBody as never)));
const codeStep = () =>
  createElement(EmailCodeStep, {
    requestCode,
    purpose: 'registration-code',
    cooldownSeconds: 60,
    sentToast: '',
    resendHint: '',
    onConfirmed() {},
  });
const emailField = () => document.querySelector('input')!;
const hasCodeField = () => document.body.textContent?.includes('Код из письма');
const typeAddress = (text: string) => {
  const set = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!;
  act(() => {
    set.call(emailField(), text);
    emailField().dispatchEvent(new Event('input', { bubbles: true }));
  });
};
const press = (label: string) => {
  const buttons = [...document.querySelectorAll<HTMLElement>('[role="button"]')];
  return act(async () => buttons.find(({ textContent }) => textContent === label)!.click());
};

beforeEach(() => sessionStorage.clear());

test('a code sent a moment ago can still be entered when the server refuses to send another', async () => {
  show(codeStep());
  typeAddress('anna@example.com');
  expect(hasCodeField()).toBe(false);
  await act(async () => document.querySelector<HTMLElement>('[aria-label="Отправить код"]')!.click());
  expect(document.body.textContent).toContain('Письмо уже отправлено');
  expect(hasCodeField()).toBe(true);
});

test.each([
  [0, null, 'anna@example.com', true],
  [61, null, '', false], // on a phone the saved address can outlive the code by days
  [0, 'boris', '', false],
])(
  'an address saved %i minutes ago by user %s is restored as "%s", with its code field: %s',
  (minutes, userId, expectedEmail, isCodeFieldShown) => {
    vi.spyOn(Date, 'now').mockReturnValueOnce(Date.now() - minutes * 60_000);
    writeReloadItem('registration-code', { by: userId, value: 'anna@example.com' });
    show(codeStep());
    expect([emailField().value, hasCodeField()]).toEqual([expectedEmail, isCodeFieldShown]);
  },
);

test('a cancelled email change is not restored when the page is reopened', async () => {
  writeReloadItem('email-change-code', { by: null, value: 'new@example.com' });
  const section = (key: string) => createElement(EmailSection, { key, email: 'anna@example.com' });
  show(section('first page'));
  expect(emailField().value).toBe('new@example.com');
  await press('Отмена');
  show(section('next page'));
  expect(emailField().value).toBe('anna@example.com');
});

test.each([
  ['new@example.com', true],
  ['other@example.com', false],
])('a reopened page accepts the code mailed to new@example.com for %s: %s', async (address, isAccepted) => {
  const section = createElement(EmailSection, { email: 'anna@example.com' });
  const requestEmailChange = vi.spyOn(authService, 'requestEmailChange').mockResolvedValueOnce();
  show(section);
  typeAddress('new@example.com');
  await press('Изменить');
  show(); // closes the page
  show(section);
  typeAddress(address);
  requestEmailChange.mockRejectedValueOnce(new ApiError(429, cooldownBody as never));
  await press('Изменить');
  expect(document.querySelectorAll('input')).toHaveLength(isAccepted ? 2 : 1);
});

test('a cleared countdown shows 0 even if the clock ticks between two reads', () => {
  let secondsLeft = 0;
  let start = (_seconds: number) => {};
  show(
    createElement(() => {
      [secondsLeft, start] = useCountdown();
      return null;
    }),
  );
  let now = Date.now();
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => now++);
  act(() => start(0));
  clock.mockRestore();
  expect(secondsLeft).toBe(0);
});
