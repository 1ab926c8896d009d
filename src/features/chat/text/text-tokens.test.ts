import { expect, test } from 'vitest';
import { getProfileLinkUsername, splitTextTokens, type TextToken } from './text-tokens';

const formatToken = (token: TextToken) =>
  token.kind === 'text' ? token.text : `<${token.kind} ${token.text}>`;
const format = (text: string) => splitTextTokens(text).map(formatToken).join('');

test.each([
  ['пиши на anna@mail.ru.', 'пиши на <email anna@mail.ru>.'],
  ['89001234567@mail.ru', '<email 89001234567@mail.ru>'],
  ['см. https://a.ru/b?c=1!', 'см. <link https://a.ru/b?c=1>!'],
  ['(www.a.ru)', '(<link www.a.ru>)'],
  ['«https://a.ru/x», https://a.ru…', '«<link https://a.ru/x>», <link https://a.ru>…'],
  ['(https://a.ru/Ока_(приток_Волги))', '(<link https://a.ru/Ока_(приток_Волги)>)'],
  ['Https://a.ru awww.cute www.)', '<link Https://a.ru> awww.cute www.)'],
  ['привет, @Anna.K.', 'привет, <mention @Anna.K>.'],
  ['почта@anna', 'почта@anna'],
  ['звони +7 (900) 123-45-67 сейчас', 'звони <phone +7 (900) 123-45-67> сейчас'],
  ['2026-12-22 10', '2026-12-22 10'],
  ['10 000 000 ₽ на 40817810099910004312', '10 000 000 ₽ на 40817810099910004312'],
  ['900) 123-45-67', '900) 123-45-67'],
  ['#новости2026 и #123', '<hashtag #новости2026> и #123'],
  ['a#b &#x', 'a#b &#x'],
  ['ключ ks_0123456789abcdefghij!', 'ключ <token ks_0123456789abcdefghij>!'],
  ['/start или /help@echo_bot!', '<command /start> или <command /help@echo_bot>!'],
  ['/usr/bin /a.txt да/нет x/anna@mail.ru', '/usr/bin /a.txt да/нет x/<email anna@mail.ru>'],
  ['', ''],
])('%j is split into %j', (text, expected) => {
  expect(format(text)).toBe(expected);
});

test('tokens contain what a tap opens', () => {
  expect(splitTextTokens('www.a.ru')[0]).toMatchObject({ url: 'https://www.a.ru' });
  expect(splitTextTokens('8 900 123-45-67')[0]).toMatchObject({ number: '89001234567' });
  expect(getProfileLinkUsername('HTTP://LOCALHOST:8080/@Anna/')).toBe('Anna');
  expect(getProfileLinkUsername('http://localhost:8080/@Anna/more')).toBeNull();
});
