import type { Kind } from './kind';

/** Messages from the server are sent separately from users' texts, as a `SystemNoticePayload`. */
export const noticeKind: Kind = { can: { edit: false, quote: true, forward: true, copy: true } };

export const callKind: Kind = { can: { edit: false, quote: false, forward: false, copy: true } };
