import { ackMessage } from '@/api/messages-api';
import { perAccount } from '@/core/account-store';
import { oncePerBurst } from '@/core/burst';
import { highestSequence } from '../timeline/chain';

/** Chat to the newest message that has come since the server was last told. */
const accountArrived = perAccount(() => new Map<string, string>());

const tellServer = oncePerBurst(() => {
  const arrived = accountArrived();
  for (const [conversationId, sequence] of arrived) {
    // The sender hears of it with the next message, should this one get lost.
    ackMessage(conversationId, { sequence, state: 'DELIVERED' }).catch(() => {});
  }
  arrived.clear();
});

/** Everything up to this message has reached the device. */
export function noteDelivery(conversationId: string, sequence: string): void {
  const arrived = accountArrived();
  arrived.set(conversationId, highestSequence([arrived.get(conversationId), sequence])!);
  tellServer();
}
