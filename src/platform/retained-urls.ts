/** Number of current uses per address. */
const referenceCounts = new Map<string, number>();

/**
 * Marks an address as displayed or playing, which keeps it and its file until the returned function is
 * called.
 */
export function retainUrl(url: string): () => void {
  referenceCounts.set(url, (referenceCounts.get(url) ?? 0) + 1);
  return () => {
    const count = referenceCounts.get(url)! - 1;
    if (count > 0) referenceCounts.set(url, count);
    else referenceCounts.delete(url);
  };
}

export const isUrlRetained = (url: string): boolean => referenceCounts.has(url);
