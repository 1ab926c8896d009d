import { act, createElement } from 'react';
import { createRoot, type Root } from 'test-renderer';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useRequest } from '@/ui/use-request';
import { useChildEmail } from './use-child-email';
import { useChildRegistration } from './use-child-registration';

vi.mock('expo-router', () => ({ router: {} }));
vi.mock('react-native', () => ({ Keyboard: { dismiss() {} }, Platform: { OS: 'web' } }));
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

let errorMessage = '';
let root: Root;
let page: ReturnType<typeof usePage>;

function usePage() {
  const request = useRequest();
  const email = useChildEmail(request, null);
  return {
    request,
    email,
    form: useChildRegistration(request, email.confirmedEmail, () => {}, email.markExpired),
  };
}
function Page() {
  page = usePage();
  return null;
}

beforeEach(async () => {
  root = createRoot();
  vi.stubGlobal('fetch', async (url: string) =>
    url.endsWith('/register')
      ? Response.json({ message: errorMessage }, { status: 400 })
      : Response.json({ email: 'liza@example.com', children: [] }),
  );
  await act(async () => root.render(createElement(Page)));
});
afterEach(() => act(async () => root.unmount()));

const perform = (action: () => unknown) => act(async () => void (await action()));

async function fillIn() {
  await perform(() => page.email.changeEmail('liza@example.com'));
  await perform(() => page.email.changeCode('123456'));
  await perform(() => page.email.confirm());
  for (const [name, text] of [
    ['phone', '+7 900 123-45-67'],
    ['username', 'liza_2014'],
    ['firstName', 'Лиза'],
    ['birthday', '01042014'],
  ] as const) {
    await perform(() => page.form.change(name, text));
  }
  await perform(() => page.form.confirmPhone());
  expect(page.form.canRegister).toBe(true);
}

test.each([
  ['confirmation expired', { email: null, phone: false }],
  ['phone_not_verified', { email: 'liza@example.com', phone: false }],
  ['email_not_verified', { email: null, phone: true }],
])('the error "%s" discards the expired confirmations', async (message, remaining) => {
  errorMessage = message;
  await fillIn();
  await perform(() => page.form.register());
  expect({ email: page.email.confirmedEmail, phone: page.form.isPhoneVerified }).toEqual(remaining);
});

test('a lost connection does not discard the confirmations of a child who may already be registered', async () => {
  await fillIn();
  vi.stubGlobal('fetch', async (url: string) => {
    if (!url.endsWith('/register')) throw new TypeError('Network request failed');
    return Response.json({ message: 'phone_not_verified' }, { status: 400 });
  });
  await perform(() => page.form.register());
  expect(page.request.error).toMatch('Проблема с сетью');
  expect(page.form.isPhoneVerified).toBe(true);
});

test('a child is not refused for wrong data while the server is restarting', async () => {
  await fillIn();
  vi.stubGlobal('fetch', async (url: string) =>
    url.endsWith('/register')
      ? Response.json({ message: 'nickname_taken' }, { status: 409 })
      : Response.json({}, { status: 502 }),
  );
  await perform(() => page.form.register());
  expect(page.request.error).toMatch('Проблема с сетью');
});
