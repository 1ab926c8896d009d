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
  const url = createInertUrl(file);
  files.set(url, file);
  if (original) originals.set(url, original);
  return url;
}

/**
 * Creates a URL for a file that may come from someone else. Only media keep their type: opened in a tab, a page
 * or an SVG image could read all chats, and without a type, Firefox would recognise a page by its content. SVG
 * images are not displayed either: a tiny one can keep the browser busy for minutes.
 */
export function createInertUrl(file: Blob): string {
  const isInert = /^(audio|image|video)\/[\w.-]+(;|$)/.test(file.type);
  return URL.createObjectURL(isInert ? file : file.slice(0, file.size, 'application/octet-stream'));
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
