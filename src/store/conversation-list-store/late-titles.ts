import { decryptGroupTitle } from '@/crypto/metadata';
import { changeLocalConversation, getLocalConversation } from '@/storage/conversations';

/** Decrypts the name of a group whose key arrived after the group. Returns true if it is known now. */
export async function decryptLateTitle(conversationId: string): Promise<boolean> {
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
