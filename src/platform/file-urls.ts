import { isUrlRetained } from './retained-urls';

/**
 * Files by the blob URL that the page created for them. Fetching such a URL would copy the file, which takes
 * seconds for a large one.
 */
const files = new Map<string, Blob>();

/** Maps the URL of a derived image to that of its original. */
const originals = new Map<string, string>();

/** Creates a URL for images, players and files to send. */
export function createFileUrl(file: Blob, original?: string): string {
  const address = URL.createObjectURL(file);
  files.set(address, file);
  if (original) originals.set(address, original);
  return address;
}

/** For URLs that were created elsewhere. */
export const registerFileUrl = (address: string, file: Blob | undefined) => file && files.set(address, file);

export const getBlobByUrl = async (address: string): Promise<Blob> =>
  files.get(address) ?? (await fetch(address)).blob();

/** Returns false for a file of another tab, whose URL may become invalid at any time. */
export const isUrlOfThisTab = (address: string): boolean =>
  !address.startsWith('blob:') || files.has(address);

export function revokeFileUrl(address: string) {
  files.delete(address);
  originals.delete(address);
  URL.revokeObjectURL(address);
}

/**
 * Releases the file of a message that has been delivered, and the file it was made from. Files in use are
 * kept, and so is everything made from them, because a composer may send it again. Returns false then.
 */
export function revokeSentFileUrl(address: string): boolean {
  const original = originals.get(address);
  const isFree = (!original || revokeSentFileUrl(original)) && !isUrlRetained(address);
  if (isFree && files.has(address)) revokeFileUrl(address); // other URLs refer to files on the device
  return isFree;
}
