/** Saves it. Opened, a page that a stranger has sent would run with the rights of the app. */
export async function openDocument(uri: string, name: string, _mime: string): Promise<void> {
  const link = document.createElement('a');
  link.href = uri;
  link.download = name || 'file';
  link.click();
}
