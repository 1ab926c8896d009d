/** Saves the file. If opened, a page from another user would run with the app's permissions. */
export async function openDocument(uri: string, name: string, _mime: string): Promise<void> {
  const link = document.createElement('a');
  link.href = uri;
  link.download = name || 'file';
  link.click();
}
