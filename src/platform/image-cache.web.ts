const fetched = new Set<string>();

/** Loads images into the browser's own cache, one after another: visible content comes first. */
export async function prefetchPictures(addresses: string[]): Promise<void> {
  for (const address of addresses) {
    if (fetched.has(address)) continue;
    fetched.add(address);
    try {
      await (await fetch(address, { priority: 'low' })).arrayBuffer();
    } catch (error) {
      fetched.delete(address);
      throw error;
    }
  }
}

export const IMAGE_CACHE_FOLDER = null;

/** The browser manages its own cache. */
export async function clearImageCache(): Promise<void> {}
