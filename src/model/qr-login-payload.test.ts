import { expect, test } from 'vitest';
import { buildQrLoginPayload, parseQrLoginPayload } from './qr-login-payload';

const TOKEN = 'Abc_-0123456789x';

test.each([
  [`\n ${buildQrLoginPayload(TOKEN)} `, TOKEN],
  [buildQrLoginPayload('x'.repeat(200)), 'x'.repeat(200)],
  [buildQrLoginPayload('x'.repeat(201)), null],
  [buildQrLoginPayload('x'.repeat(15)), null],
  [`${buildQrLoginPayload(TOKEN)}&next=1`, null],
  [`Kestrup://qr-login?t=${TOKEN}`, null],
  [buildQrLoginPayload(`${TOKEN}\n${TOKEN}`), null],
  ['', null],
])('%j contains the token %s', (text, token) => {
  expect(parseQrLoginPayload(text)).toBe(token);
});
