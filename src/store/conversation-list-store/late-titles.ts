import { decryptGroupTitle } from '@/crypto/metadata';
import { changeLocalConversation, getLocalConversation } from '@/storage/conversations';

/** The name of a group whose key has come after the group. True when it is known now. */
export async function openLateTitle(conversationId: string): Promise<boolean> {
  const chat = await getLocalConversation(conversationId);
  if (!chat?.titleCiphertext || !chat.metadataVersion) return false;
  if (chat.decryptedTitle && chat.decryptedTitleVersion === chat.metadataVersion) return false;
  const title = await decryptGroupTitle(conversationId, chat.titleCiphertext);
  if (title === null) return false;
  await changeLocalConversation(conversationId, {
    decryptedTitle: title,
    decryptedTitleVersion: chat.metadataVersion,
  });
  return true;
}
