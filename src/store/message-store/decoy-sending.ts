import { localPendingIdOf } from '@/model/row-keys';
import { buildDecoyOutgoingRow } from '@/session/decoy-data';
import { getLocalDb } from '@/storage/local-db';
import { deletePendingOutgoing, storeDecoyOutgoing } from '@/storage/messages';
import type { PendingOutgoingMessage } from '@/storage/types';
import type { SendingActions } from './actions';
import { editMessage } from './changing/edits';
import { showOutgoingMessage } from './sending/send';

const noop = async () => {};

/**
 * What is written in a decoy chat stays pending forever, as if the connection were down. Decoy chats have
 * neither keys nor uploads.
 */
export const decoySendingActions: SendingActions = {
  prepareToSend: () => {},
  async sendMessage(context, text, replyToMessageId = null, forwardedFromSenderId = null, attachments = []) {
    const { conversationId, conversationType, groupStateVersion, peerUserId } = context;
    const { clientMessageId, createdAt } = buildDecoyOutgoingRow(text);
    const record: PendingOutgoingMessage = {
      localPendingId: localPendingIdOf(clientMessageId!),
      conversationId,
      clientMessageId: clientMessageId!,
      draftText: text,
      replyToMessageId,
      threadId: null,
      sendStatus: 'pending',
      retryCount: 0,
      createdAt,
      lastErrorMessage: null,
      attachmentTransferIds: [],
      attachments,
      conversationType,
      groupStateVersion,
      peerUserId,
      optionsJson: JSON.stringify({ forwardedFromSenderId }),
      contentText: null,
    };
    showOutgoingMessage(record, 'writing');
    await storeDecoyOutgoing(record);
    return null;
  },
  retrySend: noop,
  discardPendingMessage: (_conversationId, localPendingId) =>
    deletePendingOutgoing(localPendingId, getLocalDb()),
  editWithFiles: editMessage,
};
