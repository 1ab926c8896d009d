import { expect, test } from 'vitest';
import { getPanelRows } from './panel-rows';

const threads = ['Дача', 'Работа', 'Покупки'].map((title, index) => ({
  id: title,
  title,
  createdAt: new Date(index).toISOString(),
}));
const lastMessages = { Дача: { text: 'Едем', at: 9 }, main: { text: 'Привет', at: 7 } };
const texts = {
  Работа: ['Отчёт  готов', 'Сначала спросим у Марины, а потом возьмём доски и гвозди'],
  Покупки: ['Доски\nи краска'],
};
const findRows = (search: string) =>
  getPanelRows(threads, lastMessages, texts, search).map(({ thread, snippet }) => [thread?.id, snippet]);

test('search matches thread titles and messages, and shows the matching text', () => {
  expect(findRows('  ')).toEqual([
    [undefined, undefined],
    ['Дача', undefined],
    ['Покупки', undefined],
    ['Работа', undefined],
  ]);
  expect(getPanelRows(threads, lastMessages, texts, '')[0]!.lastMessage?.text).toBe('Едем');
  expect(findRows('ДОСКИ')).toEqual([
    ['Покупки', 'Доски и краска'],
    ['Работа', '…ны, а потом возьмём доски и гвозди'],
  ]);
  expect(findRows('нет такого')).toEqual([]);
});
