/** Number of current uses per address. */
const held = new Map<string, number>();

/**
 * Marks an address as displayed or playing, which keeps it and its file until the returned function is
 * called.
 */
export function retainUrl(address: string): () => void {
  held.set(address, (held.get(address) ?? 0) + 1);
  return () => {
    const uses = held.get(address)! - 1;
    if (uses > 0) held.set(address, uses);
    else held.delete(address);
  };
}

export const isUrlRetained = (address: string): boolean => held.has(address);
