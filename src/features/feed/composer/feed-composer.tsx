interface FeedComposerProps {
  /** Below the header of the wide feed, not at the bottom. */
  atTop?: boolean;
  /** Part of the page: always open, for posts only. */
  inline?: boolean;
}

/** Where a post or an answer to an entry of the feed is written. */
export function FeedComposer(_: FeedComposerProps) {
  return null;
}
