import { createAccountStore } from '@/core/account-store';
import { listPeerReadMarks } from '@/storage/messages';
import { advanceReadCursors } from './reading/read-cursors';
import type { MessageStoreState } from './types';

/**
 * The messages that chat screens display. The other modules in this folder change it through the functions in
 * `timelines.ts`.
 */
export const messageState = createAccountStore<MessageStoreState>(
  (_set, get) => ({
    ...get(), // keeps the actions that `index.ts` has added
    byConversation: {},
    readCursorsByConversation: {},
    activeConversationId: null,
    activeConversationMeta: null,
    activeConversationAtBottom: true,
  }),
  {
    async load({ setState }) {
      const storedCursors = await listPeerReadMarks();
      setState(({ readCursorsByConversation: cursors }) => ({
        readCursorsByConversation: advanceReadCursors(cursors, storedCursors),
      }));
    },
  },
);
