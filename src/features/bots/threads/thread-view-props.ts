import type { ByThread } from '@/features/groups/topics/topic-order';
import type { BotThread } from '@/model/types/bots';
import type { Point } from './use-measure-in-window';

/** Props shared by the bar, the rail and the panel of a bot's threads. */
export interface ThreadViewProps {
  threads: readonly BotThread[];
  /** Null for the messages of all threads. */
  selectedThreadId: string | null;
  onSelect(threadId: string | null): void;
  onThreadLongPress(thread: BotThread, at: Point): void;
  unread: ByThread<number>;
}

export const BOT_THREAD_BAR_HEIGHT = 42;
export const BOT_THREAD_RAIL_WIDTH = 64;
/** Space to the left of the messages for the rail. */
export const BOT_THREAD_RAIL_ROOM = 76;
