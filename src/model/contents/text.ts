import type { Kind } from './kind';

/** Any text without a tag. */
export const textKind: Kind = { can: { edit: true, quote: true, forward: true, copy: true } };
