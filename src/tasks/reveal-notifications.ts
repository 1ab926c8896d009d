import { decodeIncomingEnvelope, decodeKeyV2Preview } from '@/crypto/message-envelopes';
import { attachmentPreviewText } from '@/model/contents/attachments';
import { parseAttachmentMessage } from '@/model/message-content';
import { revealMessage } from '@/session/native-push';
import { getContactAliasCache } from '@/storage/contacts';
import { getLocalConversation } from '@/storage/conversations';
import { getMessageViews } from '@/storage/messages';
import type { MessageView } from '@/storage/types';
import type { PushedEnvelope } from './push-content';
import { writeSystemLog } from './system-log';

/** The names under which this device knows sender and group. */
async function findNames({ senderId, conversationId }: PushedEnvelope) {
  const [alias, chat] = await Promise.all([
    senderId ? getContactAliasCache(senderId) : null,
    getLocalConversation(conversationId),
  ]);
  const isGroup = chat?.type === 'group';
  return {
    isGroup,
    names: { senderName: alias?.decryptedAlias ?? null, groupTitle: isGroup ? chat.decryptedTitle : null },
  };
}

async function readText(envelope: PushedEnvelope, view: MessageView | undefined, isGroup: boolean) {
  if (view?.decodeStatus === 'decoded') return view.renderText;
  if (!envelope.ciphertext) return null;
  const conversationType = isGroup ? 'group' : 'direct';
  const decoded = await decodeIncomingEnvelope({ ...envelope, conversationType });
  return decoded.status === 'decoded' ? decoded.text : null;
}

/** Completes the phone's notifications of encrypted messages with what only this device can read. */
export async function revealEndToEndNotifications(envelopes: PushedEnvelope[]): Promise<void> {
  if (envelopes.length === 0) return;
  const views = await getMessageViews(envelopes.map(({ id }) => id)).catch(
    () => new Map<string, MessageView>(),
  );
  for (const envelope of envelopes) {
    const { cryptoFormat, conversationId, id } = envelope;
    const { isGroup, names } = await findNames(envelope);
    const view = views.get(id);
    let preview: string | null = null;
    if (cryptoFormat === 'KEY_V2') {
      const text = await readText(envelope, view, isGroup);
      if (text !== null) {
        const { caption, attachments } = parseAttachmentMessage(text);
        preview = attachmentPreviewText(caption, attachments) || null;
      }
    }
    const shown = await revealMessage(conversationId, id, preview, names);
    writeSystemLog('push-task', 'reveal', {
      format: cryptoFormat,
      decode: view?.decodeStatus ?? 'no view',
      text: preview !== null,
      alias: names.senderName !== null,
      shown,
    });
  }
}

export async function revealSlimNotifications(envelopes: PushedEnvelope[]): Promise<void> {
  for (const envelope of envelopes) {
    const preview = await decodeKeyV2Preview(envelope).catch(() => null);
    const { names } = await findNames(envelope);
    const shown = await revealMessage(envelope.conversationId, envelope.id, preview, names);
    writeSystemLog('push-task', 'reveal slim', {
      text: preview !== null,
      alias: names.senderName !== null,
      shown,
    });
  }
}
