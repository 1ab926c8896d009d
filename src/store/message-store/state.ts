import { createAccountStore } from '@/core/account-store';
import { listPeerReadMarks } from '@/storage/messages';
import { advanceReadCursors } from './reading/read-cursors';
import type { MessageStoreState } from './types';

/** What the chat screens show of messages. The modules beside this one change it, by the functions of `timelines.ts`. */
export const messageState = createAccountStore<MessageStoreState>(
  (_set, get) => ({
    ...get(), // the verbs that `index.ts` has added stay
    byConversation: {},
    readCursorsByConversation: {},
    activeConversationId: null,
    activeConversationMeta: null,
    activeConversationAtBottom: true,
  }),
  {
    async load({ setState }) {
      const kept = await listPeerReadMarks();
      setState(({ readCursorsByConversation: cursors }) => ({
        readCursorsByConversation: advanceReadCursors(cursors, kept),
      }));
    },
  },
);
