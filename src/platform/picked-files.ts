/**
 * The files behind addresses that the page has made for them. A request for such an address would copy the file, which
 * takes seconds for a large one.
 */
const files = new Map<string, Blob>();

/** An address for images and players, and for files that are sent. */
export function addressOfFile(file: Blob): string {
  const address = URL.createObjectURL(file);
  files.set(address, file);
  return address;
}

/** For addresses that were made elsewhere. */
export const rememberFile = (address: string, file: Blob | undefined) => file && files.set(address, file);

export const fileBehind = async (address: string): Promise<Blob> =>
  files.get(address) ?? (await fetch(address)).blob();

export function forgetFile(address: string) {
  files.delete(address);
  URL.revokeObjectURL(address);
}
