const prefetchedUrls = new Set<string>();

/** Loads images into the browser's own cache, one after another: visible content comes first. */
export async function prefetchPictures(urls: string[]): Promise<void> {
  for (const url of urls) {
    if (prefetchedUrls.has(url)) continue;
    prefetchedUrls.add(url);
    try {
      await (await fetch(url, { priority: 'low' })).arrayBuffer();
    } catch (error) {
      prefetchedUrls.delete(url);
      throw error;
    }
  }
}

export const IMAGE_CACHE_FOLDER = null;

/** The browser manages its own cache. */
export async function clearImageCache(): Promise<void> {}
