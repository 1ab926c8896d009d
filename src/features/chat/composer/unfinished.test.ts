import { expect, test } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { StagedAttachment } from '@/features/media/picking/staged';
import { notifyInboxApplied } from '@/messaging/inbox-sync';
import type { GroupTopic } from '@/model/types/groups';
import { useDraftStore } from '@/store/draft-store';
import { useGroupTopicsStore } from '@/store/group-topics-store';
import { hasUnsavedWork } from '@/store/unsaved-work';
import type { ChatView, ReplyTarget } from '../contract';
import { keepUnfinished, showUnfinished } from './unfinished';

const photo = { uri: 'blob:1', name: 'Дача.jpg', mime: 'image/jpeg', kind: 'image' } as StagedAttachment;

test('unsent files are discarded with their chat, and no longer keep the page from closing', () => {
  const begun = { replyTarget: null, editTarget: null, staged: [photo] };
  for (const place of ['deleted', 'left/topic']) keepUnfinished(place, begun);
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
  const view = { chatId: 'chat', place: 'chat', store } as unknown as ChatView;
  view.store.subscribe((state) => keepUnfinished(view.place, state));

  showUnfinished(view, 'chat/roof');
  view.store.setState({ replyTarget });
  view.store.setState({ staged: [photo] });
  showUnfinished(view, 'chat/garden');
  expect(store.getState()).toMatchObject({ replyTarget: null, staged: [] });
  showUnfinished(view, 'chat/roof');
  expect(store.getState()).toMatchObject({ replyTarget, staged: [photo] });

  showUnfinished(view, 'chat/garden');
  setTopics('chat', [garden!]);
  showUnfinished(view, 'chat/garden');
  expect(store.getState()).toMatchObject({ replyTarget: null, staged: [] });
  showUnfinished(view, 'chat');
  expect(store.getState()).toMatchObject({ replyTarget, staged: [photo] });
});
