/** Number of current uses per URL. */
const referenceCounts = new Map<string, number>();

/**
 * Marks a URL as displayed or playing. It stays valid and its file is kept until the returned function is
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
