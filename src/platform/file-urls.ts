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
  const url = URL.createObjectURL(file);
  files.set(url, file);
  if (original) originals.set(url, original);
  return url;
}

/** For URLs that were created elsewhere. */
export const registerFileUrl = (url: string, file: Blob | undefined) => file && files.set(url, file);

/** A larger image would take too much memory as text. */
const MAX_SVG_BYTES = 2_000_000;

/**
 * Creates a URL for a file that may come from someone else. Opened in a tab, a page or an SVG image could read
 * all chats. So SVG images get a `data:` URL, which has no access to them, and only other media keep their
 * type. Without a type, Firefox would recognise a page by its content.
 */
export async function createInertUrl(file: Blob): Promise<string> {
  if (file.type === 'image/svg+xml' && file.size <= MAX_SVG_BYTES) return readAsDataUrl(file);
  const isInert = /^(audio|image|video)\/[\w.-]+$/.test(file.type);
  return URL.createObjectURL(isInert ? file : file.slice(0, file.size, 'application/octet-stream'));
}

function readAsDataUrl(file: Blob): Promise<string> {
  const reader = new FileReader();
  return new Promise((resolve, reject) => {
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
}

export const getBlobByUrl = async (url: string): Promise<Blob> => files.get(url) ?? (await fetch(url)).blob();

/** Returns false for a file of another tab, whose URL may become invalid at any time. */
export const isUrlOfThisTab = (url: string): boolean => !url.startsWith('blob:') || files.has(url);

export function revokeFileUrl(url: string) {
  files.delete(url);
  originals.delete(url);
  URL.revokeObjectURL(url);
}

/**
 * Releases the file of a delivered message, and the original it was derived from. Returns false if the file
 * is kept, because it is in use, or because its original is: a composer may then send the file again.
 */
export function revokeSentFileUrl(url: string): boolean {
  const original = originals.get(url);
  const isOriginalInUse = original !== undefined && !revokeSentFileUrl(original);
  if (isOriginalInUse || isUrlRetained(url)) return false;
  if (files.has(url)) revokeFileUrl(url); // other URLs refer to files on the device
  return true;
}
