import { expect, test } from 'vitest';
import { settings } from '@/settings';
import { parseScannedCode } from './scanned-code';

const site = settings.shortLinkSite;

test.each([
  [' ', null],
  ['kestrup://qr-login?t=0123456789abcdef', { kind: 'sign-in', token: '0123456789abcdef' }],
  ['kestrup://qr-login?t=0123456789abcde', { kind: 'text', text: 'kestrup://qr-login?t=0123456789abcde' }],
  [`${site}/@Anna`, { kind: 'app', path: '/profile/u/anna' }],
  [`${site}/group-invite?token=a%2Fb`, { kind: 'app', path: '/group-invite?token=a%2Fb' }],
  [`${site}/about`, { kind: 'link', text: `${site}/about` }],
  ['https://other.example/@anna', { kind: 'link', text: 'https://other.example/@anna' }],
  ['javascript:alert(1)', { kind: 'text', text: 'javascript:alert(1)' }],
])('the scanned text %j is recognised as %j', (text, code) => {
  expect(parseScannedCode(text)).toEqual(code);
});
