interface FeedPlusButtonProps {
  /** From the bottom of the screen to the top edge of the tab bar. */
  barHeight: number;
}

/** Rises out of the tab bar while the feed is open, and begins a new post. */
export function FeedPlusButton(_: FeedPlusButtonProps) {
  return null;
}
