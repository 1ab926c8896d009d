import { createAccountCheck } from '@/core/current-account';
import type { StagedAttachment } from '@/features/media/picking/staged-files';
import { listRecentDownloadedFiles } from '@/messaging/attachments/eviction';
import { getStoredFileUri } from '@/platform/stored-files';
import { listDownloadedAttachmentIds } from '@/storage/attachment-transfers';
import { listAttachmentIds } from '@/storage/messages';
import { isChatVisible } from '@/store/chat-visibility';
import { useConversationListStore } from '@/store/conversation-list-store';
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
  const downloadedIds = await listDownloadedAttachmentIds();
  const hiddenChatIds = [...useConversationListStore.getState().secretIds].filter((id) => !isChatVisible(id));
  for (const id of await listAttachmentIds(hiddenChatIds)) downloadedIds.delete(id);
  if (!isSameAccount()) return [];
  return listRecentDownloadedFiles(MAX_SCANNED_FILES)
    .filter((file) => file.attachmentId && downloadedIds.has(file.attachmentId) && isDocument(file))
    .slice(0, MAX_FILES);
}

/** Returns null if the file has been deleted meanwhile. */
export async function stageRecentFile({ path, name }: RecentFile): Promise<StagedAttachment | null> {
  const uri = await getStoredFileUri(path);
  return uri ? { uri, mime: guessMimeFromFileName(name), name, kind: 'file' } : null;
}
