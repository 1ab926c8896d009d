/** Rows of delivered messages are identified by message id, those of unsent ones by outbox entry. */
const PENDING_KEY_PREFIX = 'pending:';

const LOCAL_ID_PREFIX = 'local-';

export const localPendingIdOf = (clientMessageId: string) => LOCAL_ID_PREFIX + clientMessageId;

export const clientMessageIdOf = (localPendingId: string) => localPendingId.slice(LOCAL_ID_PREFIX.length);

export const pendingRowKey = (localPendingId: string) => PENDING_KEY_PREFIX + localPendingId;

/** Returns the `localPendingId` of an unsent message, or null for a delivered one. */
export const pendingIdOfRow = ({ key }: { key: string }): string | null =>
  key.startsWith(PENDING_KEY_PREFIX) ? key.slice(PENDING_KEY_PREFIX.length) : null;
