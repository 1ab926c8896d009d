import type { Kind } from './kind';

/** What the server writes into a chat travels beside the texts of people, as a `SystemNoticePayload`. */
export const noticeKind: Kind = { can: { edit: false, quote: true, forward: true, copy: true } };

export const callKind: Kind = { can: { edit: false, quote: false, forward: false, copy: true } };
