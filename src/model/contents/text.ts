import type { Kind } from './kind';

/** What no tag announces. */
export const textKind: Kind = { can: { edit: true, quote: true, forward: true, copy: true } };
