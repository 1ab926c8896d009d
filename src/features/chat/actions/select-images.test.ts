import { beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { MessageRow } from '@/model/types/timeline';
import { useAppAlertStore } from '@/store/alert-store';
import { useMessageStore } from '@/store/message-store';
import type { ChatView } from '../chat-view';
import { confirmDeleteSelection } from './delete';
import { enterSelection, isImageSelected, toggleImageSelected, toggleSelected } from './select';

vi.mock('expo-router', () => ({ router: {} }));

const editMessage = vi.fn(async (..._edit: unknown[]) => ({ ok: true as const }));
const deleteMessagesAction = vi.fn(async (..._deletion: unknown[]) => ({ ok: true as const }));

const IMAGES = ['a', 'b', 'c'].map((attachmentId) => ({ attachmentId, kind: 'image', mime: '', name: '' }));
const album = {
  messageId: 'm',
  isOwn: true,
  attachments: IMAGES,
  renderText: null,
} as unknown as MessageRow;

function openChat() {
  const store = createStore(() => ({ selectedIds: null }));
  return { chatId: 'chat', store, context: () => 'context' } as unknown as ChatView;
}
const getSelected = (view: ChatView) =>
  IMAGES.map(({ attachmentId }) => attachmentId)
    .filter((id) => isImageSelected(view.store.getState(), album, id))
    .join('');

beforeEach(() => {
  vi.clearAllMocks();
  useMessageStore.setState({ editMessage, deleteMessagesAction });
  useAppAlertStore.setState({ queue: [] });
});

test('selecting all images of a message selects the message, and deselecting all deselects it', () => {
  const view = openChat();
  enterSelection(view, album);
  expect(getSelected(view)).toBe('abc');
  toggleImageSelected(view, album, 'b');
  expect(getSelected(view)).toBe('ac');
  toggleImageSelected(view, album, 'b');
  expect(view.store.getState().selectedImages).toEqual({});
  for (const id of ['a', 'b', 'c']) toggleImageSelected(view, album, id);
  expect(view.store.getState()).toMatchObject({ selectedIds: null, selectedImages: {} });
  toggleImageSelected(view, album, 'c');
  toggleSelected(view, album);
  toggleSelected(view, album);
  expect(getSelected(view)).toBe('abc');
});

test.each([
  ['two of three', 'edits', ['c'], 'Удалить 2 фото?', [['context', 'm', '', [IMAGES[2]]]], []],
  ['all', 'deletes', [], 'Удалить сообщение?', [], [['chat', [{ messageId: 'm', isOwn: true }]]]],
])(
  'deleting %s images of an album %s its message',
  async (_images, _action, deselected, title, edits, deletions) => {
    const view = openChat();
    enterSelection(view, album);
    for (const id of deselected) toggleImageSelected(view, album, id);
    confirmDeleteSelection(view, [album]);
    const [question] = useAppAlertStore.getState().queue;
    expect(question?.title).toBe(title);
    question?.buttons.find(({ text }) => text === 'Удалить')?.onPress?.();
    await vi.waitFor(() => expect(view.store.getState().selectedIds).toBeNull());
    expect(editMessage.mock.calls).toEqual(edits);
    expect(deleteMessagesAction.mock.calls).toEqual(deletions);
  },
);
