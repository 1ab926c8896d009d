import { expect, test, vi } from 'vitest';
import { ComposerDocument } from './composer-document';

/** Types at the caret, as an input reports it. */
function type(document: ComposerDocument, text: string) {
  const { start, end } = document.selection;
  const old = document.doc.text;
  document.changeText(old.slice(0, start) + text + old.slice(end), start + text.length);
}

test('styles survive typing in and around them', () => {
  const document = new ComposerDocument('');
  type(document, 'да нет');
  document.select({ start: 3, end: 6 });
  document.format('bold');
  document.select({ start: 6, end: 6 });
  type(document, '!');
  expect(document.markup).toBe('да [b]нет![/b]');
});

test('lists go on by themselves, and the caret follows', () => {
  const document = new ComposerDocument('1. хлеб');
  const moves = vi.fn();
  document.subscribe(({ selectionMoved }) => moves(selectionMoved));
  type(document, '\n');
  expect(document.doc.text).toBe('1. хлеб\n2. ');
  expect(document.selection).toEqual({ start: 11, end: 11 });
  expect(moves).toHaveBeenLastCalledWith(true);
});

test('a new item comes in between two others', () => {
  const document = new ComposerDocument('• хлеб\n• соль');
  document.select({ start: 6, end: 6 });
  type(document, '\n');
  expect(document.doc.text).toBe('• хлеб\n• \n• соль');
  expect(document.selection).toEqual({ start: 9, end: 9 });
});

test('the erase key of the emoji panel takes a whole emoji, and the styles stay where they were', () => {
  const document = new ComposerDocument('да [b]нет👍🏽[/b] да');
  document.select({ start: 10, end: 10 });
  document.deleteBackward();
  expect(document.markup).toBe('да [b]нет[/b] да');
  expect(document.selection).toEqual({ start: 6, end: 6 });
  document.select({ start: 0, end: 0 });
  document.deleteBackward();
  document.undo();
  expect(document.markup).toBe('да [b]нет👍🏽[/b] да');
});

test('a text that could not be sent comes back in front of what was typed since', () => {
  const document = new ComposerDocument('');
  type(document, 'да');
  document.restore('[b]нет[/b]');
  expect(document.markup).toBe('[b]нет[/b]\nда');
  expect(document.selection).toEqual({ start: 6, end: 6 });
});

test('one step back takes a burst of typing, the styles included', () => {
  vi.useFakeTimers();
  const document = new ComposerDocument('');
  type(document, 'а');
  type(document, 'б');
  vi.advanceTimersByTime(600);
  type(document, 'в');
  document.select({ start: 0, end: 3 });
  document.format('italic');
  document.undo();
  expect(document.markup).toBe('абв');
  document.undo();
  expect(document.markup).toBe('аб');
  document.redo();
  document.redo();
  expect(document.markup).toBe('[i]абв[/i]');
  vi.useRealTimers();
});

test('a link replaces the selected words and can be taken off', () => {
  const document = new ComposerDocument('см. тут');
  document.select({ start: 7, end: 4 });
  document.link({ start: 4, end: 7 }, 'здесь', 'https://a.ru');
  expect(document.markup).toBe('см. [url=https://a.ru]здесь[/url]');
  expect(document.selection).toEqual({ start: 9, end: 9 });
  document.link({ start: 4, end: 9 }, 'здесь', null);
  expect(document.markup).toBe('см. здесь');
});

test('what is sent is trimmed, and fences become code', () => {
  const document = new ComposerDocument('');
  type(document, '  ```ts\nlet x\n``` ');
  expect(document.finishedMarkup).toMatch(/^\[m\][\s\S]*let x[\s\S]*\[\/m\]$/);
});

test.each([
  ['[b]Раз[/b] два', ''],
  ['[b]Раз[/b] два и ещё', ' и ещё'],
  ['До. [b]Раз[/b] два', 'До. '],
  ['Совсем другое', 'Совсем другое'],
])('of "%s" only the text that goes another way is taken', (written, left) => {
  const message = new ComposerDocument(written);
  message.take('[b]Раз[/b] два');
  expect(message.markup).toBe(left);
});
