import type { SendOptions } from '@/model/types/timeline';
import type { PendingOutgoingMessage } from '@/storage/types';

/** What an unsent message keeps besides its text until it is sent, even across a restart. */
export interface StoredSendOptions extends Pick<SendOptions, 'toFeed' | 'feedAudience' | 'viaBotUserId'> {
  forwardedFromSenderId?: string | null;
}

export function parseSendOptions({ optionsJson }: PendingOutgoingMessage): StoredSendOptions {
  try {
    return (optionsJson && JSON.parse(optionsJson)) || {};
  } catch {
    return {};
  }
}
