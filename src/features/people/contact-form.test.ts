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

function Screen({ contact, onRender }: { contact: Partial<Contact>; onRender(form: Form): void }) {
  onRender(useContactForm({ id: 'anna', ...contact } as Contact));
  return null;
}

/** Types into the form, then saves. */
async function fillAndSave(
  contact: Partial<Contact>,
  texts: [field: 'FirstName' | 'LastName' | 'Note', text: string][],
) {
  let form!: Form;
  const onRender = (rendered: Form) => {
    form = rendered;
  };
  const root = createRoot();
  await act(async () => root.render(createElement(Screen, { contact, onRender })));
  for (const [field, text] of texts) await act(async () => form[`set${field}`](text));
  await act(() => form.save());
  await act(async () => root.unmount());
}

const ENCRYPTED = { aliasCiphertext: 'x', noteCiphertext: 'x' };
const DECRYPTED = { ...ENCRYPTED, displayAlias: 'Аня Мост', displayNote: 'сосед' };

interface EditCase {
  contact: Partial<Contact>;
  texts: Parameters<typeof fillAndSave>[1];
  sentAlias?: string | null;
  sentNote?: string | null;
}

test.each<[edit: string, EditCase]>([
  [
    'a new note next to a name that could not be decrypted',
    { contact: ENCRYPTED, texts: [['Note', ' друг ']], sentNote: 'друг' },
  ],
  [
    'a field filled in and cleared again',
    {
      contact: ENCRYPTED,
      texts: [
        ['Note', 'д'],
        ['Note', ''],
      ],
    },
  ],
  ['a new last name', { contact: DECRYPTED, texts: [['LastName', 'Река']], sentAlias: 'Аня Река' }],
  [
    'cleared names',
    {
      contact: DECRYPTED,
      texts: [
        ['FirstName', ''],
        ['LastName', ' '],
      ],
      sentAlias: null,
    },
  ],
  ['a cleared note', { contact: DECRYPTED, texts: [['Note', '']], sentNote: null }],
  ['no edit', { contact: DECRYPTED, texts: [] }],
])('only changed fields are sent: %s', async (_, { contact, texts, sentAlias, sentNote }) => {
  await fillAndSave(contact, texts);
  expect(setAlias.mock.calls).toEqual(sentAlias === undefined ? [] : [['anna', sentAlias]]);
  expect(setNote.mock.calls).toEqual(sentNote === undefined ? [] : [['anna', sentNote]]);
});
