/** Nothing draws pictures in a test. */
export async function prefetchPictures(_addresses: string[]): Promise<void> {}
