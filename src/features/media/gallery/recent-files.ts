import { createAccountCheck } from '@/core/current-account';
import type { StagedAttachment } from '@/features/media/picking/staged-files';
import { listRecentDownloadedFiles } from '@/messaging/attachments/eviction';
import { getStoredFileUri } from '@/platform/stored-files';
import { listDownloadedAttachmentIds } from '@/storage/attachment-transfers';
import { listCommentChats, listDocumentIdsOutside } from '@/storage/messages';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';
import { guessMimeFromFileName } from './file-types';

const MAX_SCANNED_FILES = 200;
const MAX_FILES = 30;

export type RecentFile = ReturnType<typeof listRecentDownloadedFiles>[number];

const isDocument = ({ name }: RecentFile) => !/^(?:image|video|audio)\//.test(guessMimeFromFileName(name));

/**
 * Returns documents from chats, the most recently used first. Files of previous accounts stay on the device
 * for a while, so only those downloaded by this account are included. Those of hidden chats are not.
 */
export async function loadRecentFiles(): Promise<RecentFile[]> {
  const isSameAccount = createAccountCheck(); // the decoy PIN may be entered during the query
  let offeredIds = await listDownloadedAttachmentIds();
  const hiddenChatIds = [...useConversationListStore.getState().secretIds];
  const { revealed, verifier } = useHiddenChatsStore.getState();
  if (!revealed && (verifier || hiddenChatIds.length > 0)) {
    // Only messages name the chat of a file. If its message was deleted, it may come from a hidden chat.
    const hiddenComments = await listCommentChats(hiddenChatIds);
    const visibleIds = await listDocumentIdsOutside([...hiddenChatIds, ...hiddenComments]);
    offeredIds = new Set(visibleIds.filter((id) => offeredIds.has(id)));
  }
  if (!isSameAccount()) return [];
  return listRecentDownloadedFiles(MAX_SCANNED_FILES)
    .filter((file) => file.attachmentId && offeredIds.has(file.attachmentId) && isDocument(file))
    .slice(0, MAX_FILES);
}

/** Returns null if the file has been deleted meanwhile. */
export async function stageRecentFile({ path, name }: RecentFile): Promise<StagedAttachment | null> {
  const uri = await getStoredFileUri(path);
  return uri ? { uri, mime: guessMimeFromFileName(name), name, kind: 'file' } : null;
}
