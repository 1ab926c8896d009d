import { expect, test } from 'vitest';
import { threadTitleFromText } from './thread-title';

test.each([
  [' \n\n  Список   покупок на неделю \nмолоко', 'Список покуп…'],
  ['Одиннадцать и ещё', 'Одиннадцать…'],
  ['Двенадцать!!', 'Двенадцать!!'],
  [' \n ', 'Новая тема'],
  ['Мы сегодня 👩‍👩‍👧 дома', 'Мы сегодня…'],
])('a thread that starts with %j is titled %j', (text, title) => {
  expect(threadTitleFromText(text)).toBe(title);
});
