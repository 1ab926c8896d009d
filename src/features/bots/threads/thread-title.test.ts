import { expect, test } from 'vitest';
import { threadTitleFromText } from './thread-title';

test.each([
  [' \n\n  Список   покупок на неделю \nмолоко', 'Список покуп…'],
  ['Одиннадцать и ещё', 'Одиннадцать…'],
  ['Двенадцать!!', 'Двенадцать!!'],
  [' \n ', 'Новая тема'],
  ['Мы сегодня 👩‍👩‍👧 дома', 'Мы сегодня…'],
])('a thread that begins with %j is called %j', (text, title) => {
  expect(threadTitleFromText(text)).toBe(title);
});
