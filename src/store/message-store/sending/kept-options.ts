import type { SendOptions } from '@/model/types/timeline';
import type { PendingOutgoingMessage } from '@/storage/types';

/** What an unsent message must keep beside its text until it is sent, also over a restart. */
export interface KeptOptions extends Pick<SendOptions, 'toFeed' | 'feedAudience' | 'viaBotUserId'> {
  forwardedFromSenderId?: string | null;
}

export function keptOptions({ optionsJson }: PendingOutgoingMessage): KeptOptions {
  try {
    return (optionsJson && JSON.parse(optionsJson)) || {};
  } catch {
    return {};
  }
}
