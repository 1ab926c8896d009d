import { expect, test } from 'vitest';
import { type ForwardItem, forwardItemsOf, parseForwardItems } from './forward-item';
import { contentFields } from './message-content';
import { PLAIN_ROW } from './plain-row';
import { appendQuoteRange } from './quote-range';
import type { MessageRow } from './types/timeline';

const row = (sequence: string, text: string, fields: Partial<MessageRow> = {}): MessageRow =>
  ({ ...PLAIN_ROW, ...contentFields(text), sequence, senderId: 'anna', ...fields }) as MessageRow;

test.each([
  '*Привет*',
  ' POLL1 {"q":"Когда?","o":[{"t":"Сейчас"},{"t":"Потом"}],"m":0,"n":1}',
  ' CONTACT1 {"n":"Анна","p":["+79990000000"]}',
  ' LOC1 {"la":55.75,"lo":37.61,"a":"Площадь"}',
  ' GIFLINK1 {"i":"g1","u":"https://example.com/a.gif","w":10,"h":20}',
  ' STICKER1 {"i":"gifs:1","u":"https://example.com/s.webp","w":512,"h":512}',
])('%s is forwarded unchanged', (text) => {
  expect(forwardItemsOf([row('1', text)])).toEqual([{ text, senderId: 'anna' }]);
});

test.each([
  ' FEEDQ1 {"t":"Где это?","q":{"conversationId":"c","messageId":"m","authorId":"a","snippet":"Озеро"}}',
  ' BOT1 {"t":"Где это?","ik":[[{"t":"Там","d":"1"}]]}',
])('only the text of %s is forwarded', (text) => {
  expect(forwardItemsOf([row('1', text)])).toEqual([{ text: 'Где это?', senderId: 'anna' }]);
});

test('messages are forwarded oldest first, without empty ones, and credit their original author', () => {
  const reply = appendQuoteRange('Да', { start: 0, length: 3 });
  const rows = [
    row('10', reply, { forwardedFromSenderId: 'boris' }),
    row('9', 'Раз'),
    row('8', '', { renderText: null }),
  ];
  expect(forwardItemsOf(rows)).toEqual([
    { text: 'Раз', senderId: 'anna' },
    { text: 'Да', senderId: 'boris' },
  ]);
});

test('only valid messages are read from a URL', () => {
  const file = {
    attachmentId: 'a1',
    keyB64: 'key',
    name: 'a.txt',
    mime: 'text/plain',
    size: 1,
    plainSize: 1,
  };
  const items: ForwardItem[] = [
    { text: 'Раз', senderId: 'anna' },
    { text: '', attachments: [file] },
  ];
  expect(parseForwardItems(JSON.stringify(items))).toEqual(items);
  expect(parseForwardItems('[null, {"text": 5, "attachments": [{"attachmentId": "a1"}]}]')).toEqual([
    { text: '' },
  ]);
  for (const text of ['{"text":"Раз"}', 'раз']) expect(parseForwardItems(text)).toEqual([]);
});
