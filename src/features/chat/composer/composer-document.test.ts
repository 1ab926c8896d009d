import { expect, test, vi } from 'vitest';
import { ComposerDocument } from './composer-document';

/** Types at the caret, as an input reports it. */
function type(document: ComposerDocument, text: string) {
  const { start, end } = document.selection;
  const old = document.doc.text;
  document.changeText(old.slice(0, start) + text + old.slice(end), start + text.length);
}

test('formatting survives typing inside and next to it', () => {
  const document = new ComposerDocument('');
  type(document, 'да нет');
  document.select({ start: 3, end: 6 });
  document.format('bold');
  document.select({ start: 6, end: 6 });
  type(document, '!');
  expect(document.markup).toBe('да [b]нет![/b]');
});

test('lists continue automatically, and the caret follows', () => {
  const document = new ComposerDocument('1. хлеб');
  const moves = vi.fn();
  document.subscribe(({ selectionMoved }) => moves(selectionMoved));
  type(document, '\n');
  expect(document.doc.text).toBe('1. хлеб\n2. ');
  expect(document.selection).toEqual({ start: 11, end: 11 });
  expect(moves).toHaveBeenLastCalledWith(true);
});

test('a new list item can be inserted between two others', () => {
  const document = new ComposerDocument('• хлеб\n• соль');
  document.select({ start: 6, end: 6 });
  type(document, '\n');
  expect(document.doc.text).toBe('• хлеб\n• \n• соль');
  expect(document.selection).toEqual({ start: 9, end: 9 });
});

test('the backspace key of the emoji panel deletes a whole emoji and keeps the formatting in place', () => {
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

test('text that could not be sent is restored in front of what was typed since', () => {
  const document = new ComposerDocument('');
  type(document, 'да');
  document.restore('[b]нет[/b]');
  expect(document.markup).toBe('[b]нет[/b]\nда');
  expect(document.selection).toEqual({ start: 6, end: 6 });
});

test('one undo step covers a burst of typing, including formatting', () => {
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

test('a link replaces the selected text and can be removed', () => {
  const document = new ComposerDocument('см. тут');
  document.select({ start: 7, end: 4 });
  document.link({ start: 4, end: 7 }, 'здесь', 'https://a.ru');
  expect(document.markup).toBe('см. [url=https://a.ru]здесь[/url]');
  expect(document.selection).toEqual({ start: 9, end: 9 });
  document.link({ start: 4, end: 9 }, 'здесь', null);
  expect(document.markup).toBe('см. здесь');
});

test('the sent text is trimmed, and fences become code', () => {
  const document = new ComposerDocument('');
  type(document, '  ```ts\nlet x\n``` ');
  expect(document.finishedMarkup).toMatch(/^\[m\][\s\S]*let x[\s\S]*\[\/m\]$/);
});

test.each([
  ['[b]Раз[/b] два', ''],
  ['[b]Раз[/b] два и ещё', ' и ещё'],
  ['До. [b]Раз[/b] два', 'До. '],
  ['Совсем другое', 'Совсем другое'],
])('after a message was scheduled, only its text is removed from "%s"', (written, remaining) => {
  const message = new ComposerDocument(written);
  message.remove('[b]Раз[/b] два');
  expect(message.markup).toBe(remaining);
});

/** Types letter by letter without pauses. */
const typeLetters = (document: ComposerDocument, text: string) => {
  for (const letter of text) type(document, letter);
};

test.each([
  ['bold text', 'space', 'Это важно', 4, 'bold', ', приходи', 'Это [b]важно,[/b] приходи'],
  ['a quote', 'line break', 'Придёшь', 0, 'quote', ' завтра?\nДа', '[q]Придёшь завтра?[/q]\nДа'],
] as const)('%s ends at the next %s', (_format, _end, text, start, style, typed, markup) => {
  const document = new ComposerDocument(text);
  document.select({ start, end: text.length });
  document.format(style);
  document.select({ start: text.length, end: text.length });
  typeLetters(document, typed);
  expect(document.markup).toBe(markup);
});

test('undo restores overwritten text, or an erased letter, as a separate step', () => {
  const document = new ComposerDocument('');
  typeLetters(document, 'Мама, я приеду');
  document.select({ start: 0, end: document.doc.text.length });
  typeLetters(document, 'йцу');
  document.undo();
  expect(document.doc.text).toBe('Мама, я приеду');
  document.changeText('Мама, я приед', 13);
  document.undo();
  expect(document.doc.text).toBe('Мама, я приеду');
});

test('with the caret in a link, the whole link is changed', () => {
  const document = new ComposerDocument('мой [url=https://a.ru]сайт[/url]');
  document.select({ start: 6, end: 6 });
  document.link(document.linkedRange, 'сайт', 'https://b.ru');
  expect(document.markup).toBe('мой [url=https://b.ru]сайт[/url]');
});
