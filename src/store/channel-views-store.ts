import { createAccountStore } from '@/core/account-store';
import type { MessageEnvelope } from '@/model/types/messages';

interface ChannelViewsState {
  /** View counts of channel posts. */
  viewsByMessageId: Readonly<Record<string, number>>;
  recordFromEnvelopes(envelopes: MessageEnvelope[]): void;
}

export const useChannelViewsStore = createAccountStore<ChannelViewsState>((set, get) => ({
  viewsByMessageId: {},
  recordFromEnvelopes: (envelopes) => {
    const { viewsByMessageId } = get();
    const counted = envelopes.flatMap(({ id, viewCount }) =>
      typeof viewCount === 'number' && viewCount !== viewsByMessageId[id] ? [[id, viewCount] as const] : [],
    );
    if (counted.length === 0) return;
    set({ viewsByMessageId: { ...viewsByMessageId, ...Object.fromEntries(counted) } });
  },
}));

/** Formats a count as "1,2K" or "1M". Thousands are used up to a million. */
export function formatViewCount(count: number): string {
  if (count < 1000) return String(count);
  const shorten = (value: number, digits: number, unit: string) =>
    value.toFixed(digits).replace(/\.0$/, '').replace('.', ',') + unit;
  if (count >= 1_000_000) return shorten(count / 1_000_000, 1, 'M');
  return shorten(count / 1000, count < 100_000 ? 1 : 0, 'K');
}
