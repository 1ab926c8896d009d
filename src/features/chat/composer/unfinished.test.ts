import { expect, test } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { StagedAttachment } from '@/features/media/picking/staged';
import type { ChatView, ReplyTarget } from '../contract';
import { keepUnfinished, moveUnfinished } from './unfinished';

test('files and the answered message stay in their topic, and leave it only with its end', () => {
  const photo = { uri: 'blob:1', name: 'Дача.jpg', mime: 'image/jpeg', kind: 'image' } as StagedAttachment;
  const replyTarget = { messageId: 'm1' } as ReplyTarget;
  const store = createStore(() => ({ replyTarget, editTarget: null, staged: [photo] }));
  const view = { chatId: 'chat', place: 'chat/roof', store } as unknown as ChatView;
  store.subscribe((state) => keepUnfinished(view.place, state));
  keepUnfinished(view.place, store.getState());

  moveUnfinished(view, 'chat/garden', false);
  expect(store.getState()).toMatchObject({ replyTarget: null, staged: [] });
  moveUnfinished(view, 'chat/roof', false);
  expect(store.getState()).toMatchObject({ replyTarget, staged: [photo] });
  moveUnfinished(view, 'chat', true);
  expect(store.getState()).toMatchObject({ replyTarget, staged: [photo] });
  moveUnfinished(view, 'chat/roof', false);
  expect(store.getState()).toMatchObject({ replyTarget: null, staged: [] });
});
