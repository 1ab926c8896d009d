import { act, createElement } from 'react';
import { createRoot } from 'test-renderer';
import { beforeEach, expect, test, vi } from 'vitest';
import type { Contact } from '@/model/types/people';
import { useContactsStore } from '@/store/contacts-store';
import { useContactForm } from './use-contact-form';

vi.mock('@/features/media/avatar/pick-avatar', () => ({}));
vi.mock('@/ui/unsaved-guard', () => ({ useUnsavedScreenGuard: () => () => {} }));
vi.mock('@/ui/back-button', () => ({ useGoBackIfFocused: () => () => {} }));
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

const setAlias = vi.fn(async () => {});
const setNote = vi.fn(async () => {});
beforeEach(() => {
  vi.clearAllMocks();
  useContactsStore.setState({ setAlias, setNote });
});

type Form = ReturnType<typeof useContactForm>;

function Screen({ contact, onShow }: { contact: Partial<Contact>; onShow(form: Form): void }) {
  onShow(useContactForm({ id: 'anna', ...contact } as Contact));
  return null;
}

/** Types into the form, then saves. */
async function fill(
  contact: Partial<Contact>,
  texts: [field: 'FirstName' | 'LastName' | 'Note', text: string][],
) {
  let form!: Form;
  const onShow = (shown: Form) => {
    form = shown;
  };
  const root = createRoot();
  await act(async () => root.render(createElement(Screen, { contact, onShow })));
  for (const [field, text] of texts) await act(async () => form[`set${field}`](text));
  await act(() => form.save());
  await act(async () => root.unmount());
}

const SEALED = { aliasCiphertext: 'x', noteCiphertext: 'x' };
const OPEN = { ...SEALED, displayAlias: 'Аня Мост', displayNote: 'сосед' };

test.each<[string, Partial<Contact>, Parameters<typeof fill>[1], (string | null)[], (string | null)[]]>([
  ['a note next to a name that could not be decrypted', SEALED, [['Note', ' друг ']], [], ['друг']],
  [
    'a field filled in and cleared again',
    SEALED,
    [
      ['Note', 'д'],
      ['Note', ''],
    ],
    [],
    [],
  ],
  ['a last name', OPEN, [['LastName', 'Река']], ['Аня Река'], []],
  [
    'empty names',
    OPEN,
    [
      ['FirstName', ''],
      ['LastName', ' '],
    ],
    [null],
    [],
  ],
  ['no note', OPEN, [['Note', '']], [], [null]],
  ['nothing', OPEN, [], [], []],
])('%s: only edited fields are sent', async (_, contact, texts, aliases, notes) => {
  await fill(contact, texts);
  expect(setAlias.mock.calls).toEqual(aliases.map((alias) => ['anna', alias]));
  expect(setNote.mock.calls).toEqual(notes.map((note) => ['anna', note]));
});
