/** Rows of delivered messages are identified by message id, those of unsent ones by outbox entry. */
const PENDING = 'pending:';

const LOCAL = 'local-';

export const localPendingIdOf = (clientMessageId: string) => LOCAL + clientMessageId;

export const clientMessageIdOf = (localPendingId: string) => localPendingId.slice(LOCAL.length);

export const pendingRowKey = (localPendingId: string) => PENDING + localPendingId;

/** Returns the `localPendingId` of an unsent message, or null for a delivered one. */
export const pendingIdOfRow = ({ key }: { key: string }): string | null =>
  key.startsWith(PENDING) ? key.slice(PENDING.length) : null;
