import { ackMessage } from '@/api/messages-api';
import { perAccount } from '@/core/account-store';
import { debouncePerAccount } from '@/core/debounce';
import { highestSequence } from '../timeline/chain';

/** By chat, the newest message received since the last report to the server. */
const accountDelivered = perAccount(() => new Map<string, string>());

const sendAcks = debouncePerAccount(() => {
  const delivered = accountDelivered();
  for (const [conversationId, sequence] of delivered) {
    // If this request is lost, the sender is notified with the next message.
    ackMessage(conversationId, { sequence, state: 'DELIVERED' }).catch(() => {});
  }
  delivered.clear();
});

/** Reports to the server that everything up to this message has reached the device. */
export function reportDelivery(conversationId: string, sequence: string): void {
  const delivered = accountDelivered();
  delivered.set(conversationId, highestSequence([delivered.get(conversationId), sequence])!);
  sendAcks();
}
