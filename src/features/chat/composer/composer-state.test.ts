import { expect, test } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { StagedAttachment } from '@/features/media/picking/staged-files';
import { notifyInboxApplied } from '@/messaging/inbox-sync';
import type { GroupTopic } from '@/model/types/groups';
import { useDraftStore } from '@/store/draft-store';
import { useGroupTopicsStore } from '@/store/group-topics-store';
import { hasUnsavedWork } from '@/store/unsaved-work';
import type { ChatView, ReplyTarget } from '../chat-view';
import { restoreComposerState, saveComposerState } from './composer-state';

const photo = { uri: 'blob:1', name: 'Дача.jpg', mime: 'image/jpeg', kind: 'image' } as StagedAttachment;

test('unsent files are discarded with their chat, and no longer keep the page from closing', () => {
  const withPhoto = { replyTarget: null, editTarget: null, staged: [photo] };
  for (const draftKey of ['deleted', 'left/topic']) saveComposerState(draftKey, withPhoto);
  useDraftStore.getState().clearDraft('deleted');
  expect(hasUnsavedWork()).toBe(true);
  notifyInboxApplied(['left'], ['left']);
  expect(hasUnsavedWork()).toBe(false);
});

test('files and the reply target stay with their topic until it is deleted', () => {
  const replyTarget = { messageId: 'm1' } as ReplyTarget;
  const [roof, garden] = [{ id: 'roof' }, { id: 'garden' }] as GroupTopic[];
  const { setTopics } = useGroupTopicsStore.getState();
  setTopics('chat', [roof!, garden!]);
  const store = createStore(() => ({ replyTarget: null, editTarget: null, staged: [] }));
  const view = { chatId: 'chat', draftKey: 'chat', store } as unknown as ChatView;
  view.store.subscribe((state) => saveComposerState(view.draftKey, state));

  restoreComposerState(view, 'chat/roof');
  view.store.setState({ replyTarget });
  view.store.setState({ staged: [photo] });
  restoreComposerState(view, 'chat/garden');
  expect(store.getState()).toMatchObject({ replyTarget: null, staged: [] });
  restoreComposerState(view, 'chat/roof');
  expect(store.getState()).toMatchObject({ replyTarget, staged: [photo] });

  restoreComposerState(view, 'chat/garden');
  setTopics('chat', [garden!]);
  restoreComposerState(view, 'chat/garden');
  expect(store.getState()).toMatchObject({ replyTarget: null, staged: [] });
  restoreComposerState(view, 'chat');
  expect(store.getState()).toMatchObject({ replyTarget, staged: [photo] });
});
