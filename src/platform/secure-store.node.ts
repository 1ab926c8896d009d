const items = new Map<string, string>();

export async function getItem(name: string): Promise<string | null> {
  return items.get(name) ?? null;
}

export async function setItem(name: string, value: string): Promise<void> {
  items.set(name, value);
}

export async function deleteItem(name: string): Promise<void> {
  items.delete(name);
}

export function getItemSync(name: string): string | null {
  return items.get(name) ?? null;
}

export function onSecureItemChange(_listener: (name: string) => void): () => void {
  return () => {};
}
