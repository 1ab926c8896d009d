import { ownUserId } from '@/core/this-account';
import { localPendingIdOf, pendingRowKey } from '@/model/row-keys';
import { buildDecoyOutgoingRow } from '@/session/decoy-data';
import { getLocalDb } from '@/storage/local-db';
import { deletePendingOutgoing, keepMadeUpOutgoing } from '@/storage/messages';
import type { PendingOutgoingMessage } from '@/storage/types';
import { liveArrivalIds } from './arrival-marks';
import { editMessage } from './edits';
import { placeRow, toRowFromPending } from './rows';
import { removeRows, updateTimeline } from './timelines';
import type { SendingVerbs } from './verbs';

const nothing = async () => {};

/** What is written in a made-up chat waits there for good, as if the line were broken. It has neither keys nor uploads. */
export const madeUpSending: SendingVerbs = {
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
    await keepMadeUpOutgoing(record);
    const row = toRowFromPending(record, ownUserId());
    liveArrivalIds.add(row.key).add(row.clientMessageId!);
    updateTimeline(conversationId, ({ rows }) => ({ rows: placeRow(rows, row) }));
    return null;
  },
  retrySend: nothing,
  async discardPendingMessage(conversationId, localPendingId) {
    await deletePendingOutgoing(localPendingId, getLocalDb());
    removeRows(conversationId, [pendingRowKey(localPendingId)]);
  },
  editWithFiles: editMessage,
};
