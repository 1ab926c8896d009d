/** The row of a delivered message is known by the message's id, that of an unsent one by its place in the outbox. */
const PENDING = 'pending:';

const LOCAL = 'local-';

export const localPendingIdOf = (clientMessageId: string) => LOCAL + clientMessageId;

export const clientMessageIdOf = (localPendingId: string) => localPendingId.slice(LOCAL.length);

export const pendingRowKey = (localPendingId: string) => PENDING + localPendingId;

/** The `localPendingId` of an unsent message; null for a delivered one. */
export const pendingIdOfRow = ({ key }: { key: string }): string | null =>
  key.startsWith(PENDING) ? key.slice(PENDING.length) : null;
