// @vitest-environment jsdom
import { act, createElement, useState } from 'react';
import { expect, test, vi } from 'vitest';
import { formatPhoneInput } from '@/model/phone';
import { formatBirthdayInput } from '@/model/profile-rules';
import { openPage } from '../../tests/helpers/page';
import { CardTextInput } from './cards';

vi.mock('@expo/vector-icons/Feather', () => ({ default: () => null }));
vi.mock('./theme/platform-theme', () => ({}));
vi.mock('./number-caret', () => import('./number-caret.web'));

const { show } = openPage();

/** Changes the text of the field as a user does, who then has the caret at `caret`. */
async function type(value: string, caret: number) {
  const field = document.querySelector('input')!;
  const set = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!;
  await act(async () => {
    field.focus();
    set.call(field, value);
    field.setSelectionRange(caret, caret);
    field.dispatchEvent(new Event('input', { bubbles: true }));
  });
  return field;
}

test.each([
  ['a number', 'phone-pad', formatPhoneInput, '+7 (901) 234-56-78', '3', '9', '+7 (901) 294-56-78'],
  ['a birthday', 'number-pad', formatBirthdayInput, '01.04.2000', '4', '5', '01.05.2000'],
] as const)(
  'a digit in the middle of %s can be corrected',
  async (_, keyboardType, format, before, wrong, right, after) => {
    show(
      createElement(() => {
        const [value, setValue] = useState<string>(before);
        return createElement(CardTextInput, {
          value,
          keyboardType,
          onChangeText: (text: string) => setValue(format(text, value)),
        });
      }),
    );
    const index = before.indexOf(wrong);
    const field = await type(before.slice(0, index) + before.slice(index + 1), index);
    const caret = field.selectionStart!;
    await type(field.value.slice(0, caret) + right + field.value.slice(caret), caret + 1);
    expect(field.value).toBe(after);
  },
);
