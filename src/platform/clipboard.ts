import * as Clipboard from 'expo-clipboard';

/** The HTML form, where given, keeps the formatting for programs that read it. */
export async function setClipboard(text: string, html?: string): Promise<void> {
  if (html) await Clipboard.setStringAsync(html, { inputFormat: Clipboard.StringFormat.HTML });
  else await Clipboard.setStringAsync(text);
}

export function getClipboard(): Promise<string> {
  return Clipboard.getStringAsync();
}
