import { ackMessage } from '@/api/messages-api';
import { perAccount } from '@/core/account-store';
import { debouncePerAccount } from '@/core/debounce';
import { highestSequence } from '../timeline/chain';

/** By chat, the newest message received since the last report to the server. */
const accountArrived = perAccount(() => new Map<string, string>());

const tellServer = debouncePerAccount(() => {
  const arrived = accountArrived();
  for (const [conversationId, sequence] of arrived) {
    // If this request is lost, the sender is notified with the next message.
    ackMessage(conversationId, { sequence, state: 'DELIVERED' }).catch(() => {});
  }
  arrived.clear();
});

/** Reports to the server that everything up to this message has reached the device. */
export function reportDelivery(conversationId: string, sequence: string): void {
  const arrived = accountArrived();
  arrived.set(conversationId, highestSequence([arrived.get(conversationId), sequence])!);
  tellServer();
}
