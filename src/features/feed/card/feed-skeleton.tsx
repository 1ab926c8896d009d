/** Stands where the first cards will be. `topInset`: the height of the header that lies over the list. */
export function FeedSkeleton(_props: { topInset: number }) {
  return null;
}
