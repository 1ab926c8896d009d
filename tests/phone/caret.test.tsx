import { expect, jest, test } from '@jest/globals';
import { act, render } from '@testing-library/react-native/pure';
import type { ReactElement } from 'react';
import type { TextInputProps } from 'react-native';
import { ComposerDocument } from '@/features/chat/composer/composer-document';
import { RichTextInput } from '@/features/chat/composer/rich-text-input';

const mockField = { text: '', caret: 0, reportedCaret: 0 };

/**
 * Behaves like Android's text field: it places the caret before it applies the text of the same update, and
 * then keeps the caret's distance from the end.
 */
function MockInput({ children, selection, onSelectionChange }: TextInputProps) {
  const { useLayoutEffect } = require('react') as typeof import('react');
  const text = (children as ReactElement<{ children: string }>[]).map(({ props }) => props.children).join('');
  useLayoutEffect(() => {
    const previousCaret = mockField.caret;
    if (selection && selection.start !== mockField.reportedCaret) {
      mockField.reportedCaret = selection.start;
      mockField.caret = Math.min(selection.start, mockField.text.length);
    }
    mockField.caret += text.length - mockField.text.length;
    mockField.text = text;
    if (mockField.caret === previousCaret) return;
    const caret = { start: mockField.caret, end: mockField.caret };
    setTimeout(() => {
      mockField.reportedCaret = caret.start;
      onSelectionChange?.({ nativeEvent: { selection: caret } } as never);
    });
  }, [text, selection, onSelectionChange]);
  return null;
}
jest.mock('react-native/Libraries/Components/TextInput/TextInput', () => ({
  __esModule: true,
  default: MockInput,
}));

test('the caret is placed after the text that the composer has inserted', async () => {
  const document = new ComposerDocument('Привет');
  const noop = () => {};
  await render(
    <RichTextInput
      document={document}
      placeholder="Сообщение"
      onFocusChange={noop}
      onFormat={noop}
      onSubmit={noop}
      onPasteFiles={noop}
    />,
  );
  const settle = () => act(() => new Promise((done) => setTimeout(done, 100)));
  await settle();
  mockField.caret = mockField.reportedCaret = 3;
  await act(async () => document.select({ start: 3, end: 3 }));

  await act(async () => document.insertText('😀'));
  await settle();
  expect(mockField).toMatchObject({ text: 'При😀вет', caret: 5 });
  expect(document.selection.start).toBe(5);

  await act(async () => document.replace('Другое сообщение'));
  await settle();
  expect(mockField.caret).toBe('Другое сообщение'.length);
  expect(document.selection.start).toBe('Другое сообщение'.length);
});
