import type { MessageRow } from '@/messaging/types';

/** On phones a fragment of a message cannot be selected. */
export function selectedTextInMessage(_row: MessageRow): string | null {
  return null;
}
