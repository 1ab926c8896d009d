export async function openDocument(): Promise<void> {}
