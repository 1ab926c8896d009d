import { expect, test } from 'vitest';
import { useWidePaneStore } from './layout-store';
import { addUnsavedWork } from './unsaved-work';

test('the pane shows one thing at a time, independently of the folder over the chat list', () => {
  const pane = useWidePaneStore.getState();
  const getPane = () => {
    const { chatId, targetMessageId, startInSearch, joinPreview, page } = useWidePaneStore.getState();
    return { chatId, targetMessageId, startInSearch, joinPreview, page };
  };
  const empty = { chatId: null, targetMessageId: null, startInSearch: false, joinPreview: null, page: null };

  pane.setListFolder('archived');
  pane.openPage('privacy');
  pane.select('chat', 'message', { startInSearch: true });
  expect(getPane()).toEqual({ ...empty, chatId: 'chat', targetMessageId: 'message', startInSearch: true });
  pane.openJoinPreview({ chatId: 'group' });
  expect(getPane()).toEqual({ ...empty, joinPreview: { chatId: 'group' } });
  pane.select('chat');
  pane.openPage('devices');
  pane.closePage();
  expect(getPane()).toEqual(empty);
  pane.clear();
  expect(useWidePaneStore.getState().listFolder).toBe('archived');
});

test('a chat with unsaved work is only replaced once the user has confirmed', () => {
  const { select, openPage, openJoinPreview } = useWidePaneStore.getState();
  const getPane = () => useWidePaneStore.getState();
  select('chat');
  let leave = () => {};
  addUnsavedWork((onConfirm) => (leave = onConfirm));
  select('chat', 'message');
  expect(getPane().targetMessageId).toBe('message');
  for (const replaceChat of [
    () => select('other'),
    () => select('chat', null, { startInSearch: true }),
    () => openPage('privacy'),
    () => openJoinPreview({ chatId: 'group' }),
  ]) {
    replaceChat();
    expect(getPane()).toMatchObject({ chatId: 'chat', targetMessageId: 'message' });
  }
  select('other');
  leave();
  expect(getPane()).toMatchObject({ chatId: 'other', targetMessageId: null });
});
