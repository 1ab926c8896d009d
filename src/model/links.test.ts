import { expect, test, vi } from 'vitest';
import { linkHost } from './links';

test.each([
  ['https://Пример.рф/а?б', 'Пример.рф'],
  ['https://example.com:8080#x', 'example.com:8080'],
  ['https://bank.example@evil.example/', 'evil.example'],
  ['https://evil.example\\@bank.example/', 'evil.example'],
  ['https://evil.example\\.bank.example/', 'evil.example'],
  ['https://bank.example⁄login.evil.example/', 'bank.xn--examplelogin-xk0g.evil.example'],
  ['https://bаnk.example', 'xn--bnk-6cd.example'],
  ['https://', null],
])('%s leads to host %s', (address, host) => {
  expect(linkHost(address)).toBe(host);
});

test('link hosts are also found on iPhones without `URL.canParse`', () => {
  vi.spyOn(URL, 'canParse').mockImplementation(() => {
    throw new TypeError('not a function');
  });
  expect(linkHost('https://example.com/page')).toBe('example.com');
  vi.mocked(URL.canParse).mockRestore();
});
