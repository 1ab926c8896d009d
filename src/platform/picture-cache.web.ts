const fetched = new Set<string>();

/** Into the browser's own cache, one after another: what is on show comes first. */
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

export const PICTURE_CACHE_FOLDER = null;

/** The browser clears its own cache. */
export async function clearPictureCache(): Promise<void> {}
