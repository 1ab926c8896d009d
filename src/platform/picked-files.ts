import { isAddressHeld } from './held-addresses';

/**
 * The files behind addresses that the page has made for them. A request for such an address would copy the file, which
 * takes seconds for a large one.
 */
const files = new Map<string, Blob>();

/** By the address of a picture that was made from another one, the address of that. */
const originals = new Map<string, string>();

/** An address for images and players, and for files that are sent. */
export function addressOfFile(file: Blob, original?: string): string {
  const address = URL.createObjectURL(file);
  files.set(address, file);
  if (original) originals.set(address, original);
  return address;
}

/** For addresses that were made elsewhere. */
export const rememberFile = (address: string, file: Blob | undefined) => file && files.set(address, file);

export const fileBehind = async (address: string): Promise<Blob> =>
  files.get(address) ?? (await fetch(address)).blob();

/** Else another tab has the file, and its address may end at any time. */
export const isFromHere = (address: string): boolean => !address.startsWith('blob:') || files.has(address);

export function forgetFile(address: string) {
  files.delete(address);
  originals.delete(address);
  URL.revokeObjectURL(address);
}

/**
 * For the file of a message that others have by now, and for what it was made from. Whatever is held stays, and so does
 * what was made from that: a composer may send it once more. False then.
 */
export function forgetSentFile(address: string): boolean {
  const original = originals.get(address);
  const isFree = (!original || forgetSentFile(original)) && !isAddressHeld(address);
  if (isFree && files.has(address)) forgetFile(address); // other addresses lead to files of the device
  return isFree;
}
