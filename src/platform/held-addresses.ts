/** How often each address is in use. */
const held = new Map<string, number>();

/** What is shown or plays keeps its file and its address, until the answer is called. */
export function holdAddress(address: string): () => void {
  held.set(address, (held.get(address) ?? 0) + 1);
  return () => {
    const uses = held.get(address)! - 1;
    if (uses > 0) held.set(address, uses);
    else held.delete(address);
  };
}

export const isAddressHeld = (address: string): boolean => held.has(address);
