import { expect, test } from 'vitest';
import { parseMarkup, serializeMarkup } from './markup';
import {
  autoChecklist,
  checklistBoxes,
  continueList,
  type ListKind,
  mergeChecklistEdits,
  toggleChecklistItem,
  toggleList,
} from './rich-text-lists';

test.each<[ListKind, string, string]>([
  ['numbered', 'a\nb\nc', '1. a\n2. b\n3. c'],
  ['numbered', '1. a\n2. b\n3. c', 'a\nb\nc'],
  ['numbered', '1. a\nb', '1. a\n1. b'],
  ['checklist', '- a\n• b', '☐ a\n☐ b'],
  ['bulleted', '  - a', 'a'],
  ['bulleted', '[b]a[/b]\nb', '• [b]a[/b]\n• b'],
])('toggling a list (%s) changes %j to %j', (kind, before, after) => {
  const doc = parseMarkup(before);
  const edit = toggleList(doc, 0, doc.text.length, kind);
  expect(serializeMarkup(edit.doc)).toBe(after);
  expect(edit.caret).toBe(edit.doc.text.length);
});

test.each([
  ['1. a', 4, '1. a\n2. ', 8],
  ['1. a\n2. ', 8, '1. a\n', 5],
  ['☑ done', 6, '☑ done\n☐ ', 9],
  ['  * x', 5, '  * x\n  * ', 10],
  ['1) ab', 4, '1) a\n2) b', 8],
  ['007. x', 6, '007. x\n8. ', 10],
  // The item is not the last line: only the caret tells which line feed was typed.
  ['- a\nb', 3, '- a\n- \nb', 6],
])('Enter in %j at position %d results in %j', (text, caret, after, caretAfter) => {
  const typed = `${text.slice(0, caret)}\n${text.slice(caret)}`;
  expect(continueList(text, typed, caret)).toEqual({ text: after, caret: caretAfter });
});

test('other changes do not continue a list', () => {
  expect(continueList('abc', 'abc\n')).toBeNull();
  expect(continueList('- a', '- ab')).toBeNull();
  expect(continueList('- a', '- a\nb\n')).toBeNull();
});

test.each([
  ['[ ]', '☐ ', 2],
  ['a\n- [x]', 'a\n☑ ', 4],
  ['[Х]', '☑ ', 2],
  ['[]', '☐ ', 2],
])('a space after %j creates a checkbox: %j', (typed, text, caret) => {
  expect(autoChecklist(typed, `${typed} `)).toEqual({ text, caret });
});

test('no checkbox is created in the middle of a line', () => {
  expect(autoChecklist('a []', 'a [] ')).toBeNull();
});

test('checkboxes are found and ticked in formatted text', () => {
  expect(checklistBoxes('☐ a\n  ☑ b\nc ☐')).toEqual([0, 6]);
  expect(toggleChecklistItem('[b]☐ a[/b]\n☑ b', 0)).toBe('[b]☑ a[/b]\n☑ b');
  expect(toggleChecklistItem('[b]☐ a[/b]\n☑ b', 1)).toBe('[b]☐ a[/b]\n☐ b');
  expect(toggleChecklistItem('☐ a', 3)).toBeNull();
});

test.each([
  ['ticks on different items', '☑ a\n☐ b\n☐ b', '☐ a\n☐ b\n☑ b', '☑ a\n☐ b\n☑ b'],
  ['ticks in a list with new items', '☑ a\n☐ b\n☑ b', 'c\n☐ a\n☐ d', 'c\n☑ a\n☐ d'],
  ['an edit without changes', '☐ a\n☐ b\n☐ b', 'c', 'c'],
  ['two different texts', '☐ a', 'c', null],
])('concurrent checklist edits with %s, %j and %j, are merged into %j', (_what, first, second, merged) => {
  const before = '☐ a\n☐ b\n☐ b';
  expect(mergeChecklistEdits(before, first, second)).toBe(merged);
  expect(mergeChecklistEdits(before, second, first)).toBe(merged);
});
