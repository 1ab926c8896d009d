/** If given, `html` preserves the formatting for apps that support it. */
export async function setClipboard(text: string, html?: string): Promise<void> {
  if (!navigator.clipboard) return copyBySelection(text);
  if (!html) return navigator.clipboard.writeText(text);
  const item = new ClipboardItem({
    'text/plain': new Blob([text], { type: 'text/plain' }),
    'text/html': new Blob([html], { type: 'text/html' }),
  });
  await navigator.clipboard.write([item]);
}

export async function getClipboard(): Promise<string> {
  return (await navigator.clipboard?.readText()) ?? '';
}

/** Pages without HTTPS have no clipboard object, only the old command. */
function copyBySelection(text: string) {
  const area = document.createElement('textarea');
  area.value = text;
  document.body.append(area);
  area.select();
  const copied = document.execCommand('copy');
  area.remove();
  if (!copied) throw new Error('the browser refused to copy');
}
