import { decodeIncomingEnvelope, decodeKeyV2Preview } from '@/crypto/message-envelopes';
import { summarizeMessage } from '@/model/message-content';
import { revealMessage } from '@/session/native-push';
import { getContactAliasCache } from '@/storage/contacts';
import { getLocalConversation } from '@/storage/conversations';
import { getMessageByDiscussionConversationId, getMessageViews } from '@/storage/messages';
import type { LocalConversationRecord, MessageView } from '@/storage/types';
import type { PushedEnvelope } from './push-content';
import { writeSystemLog } from './system-log';

/** Also true for the comments of a hidden chat. */
async function isHidden(conversationId: string, chat: LocalConversationRecord | null): Promise<boolean> {
  if (chat) return chat.secret;
  const root = await getMessageByDiscussionConversationId(conversationId);
  return root !== null && (await getLocalConversation(root.conversationId))?.secret === true;
}

/**
 * Adds the message preview and the names of sender and group to the phone's notification. Where one is null,
 * the phone's own text stays.
 */
async function revealNotification(
  { id, senderId, conversationId }: PushedEnvelope,
  readPreview: (isGroup: boolean) => Promise<string | null>,
) {
  const chat = await getLocalConversation(conversationId);
  const isGroup = chat?.type === 'group';
  const canReveal = !(await isHidden(conversationId, chat));
  const preview = canReveal ? await readPreview(isGroup) : null;
  const alias = canReveal && senderId ? await getContactAliasCache(senderId) : null;
  const names = {
    senderName: alias?.decryptedAlias ?? null,
    groupTitle: canReveal && isGroup ? chat.decryptedTitle : null,
  };
  const shown = await revealMessage(conversationId, id, preview, names);
  return { text: preview !== null, alias: names.senderName !== null, shown };
}

async function readText(envelope: PushedEnvelope, view: MessageView | undefined, isGroup: boolean) {
  if (view?.decodeStatus === 'decoded') return view.renderText;
  if (!envelope.ciphertext) return null;
  const conversationType = isGroup ? 'group' : 'direct';
  const decoded = await decodeIncomingEnvelope({ ...envelope, conversationType });
  return decoded.status === 'decoded' ? decoded.text : null;
}

/** Adds what only this device can decrypt to the phone's notifications of encrypted messages. */
export async function revealEndToEndNotifications(envelopes: PushedEnvelope[]): Promise<void> {
  if (envelopes.length === 0) return;
  const views = await getMessageViews(envelopes.map(({ id }) => id)).catch(
    () => new Map<string, MessageView>(),
  );
  for (const envelope of envelopes) {
    const view = views.get(envelope.id);
    const result = await revealNotification(envelope, async (isGroup) => {
      const text = envelope.cryptoFormat === 'KEY_V2' ? await readText(envelope, view, isGroup) : null;
      return (text && summarizeMessage(text)) || null;
    });
    const decode = view?.decodeStatus ?? 'no view';
    writeSystemLog('push-task', 'reveal', { format: envelope.cryptoFormat, decode, ...result });
  }
}

/** Shows the encrypted previews of messages that were too long for their push. */
export async function revealSlimNotifications(envelopes: PushedEnvelope[]): Promise<void> {
  for (const envelope of envelopes) {
    const result = await revealNotification(envelope, () => decodeKeyV2Preview(envelope).catch(() => null));
    writeSystemLog('push-task', 'reveal slim', result);
  }
}
