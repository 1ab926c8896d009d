import * as Clipboard from 'expo-clipboard';
import { clockTick } from './haptics';

/** The HTML form, where given, keeps the formatting for programs that read it. A tick tells that it was copied. */
export async function setClipboard(text: string, html?: string): Promise<void> {
  if (html) await Clipboard.setStringAsync(html, { inputFormat: Clipboard.StringFormat.HTML });
  else await Clipboard.setStringAsync(text);
  clockTick();
}

export function getClipboard(): Promise<string> {
  return Clipboard.getStringAsync();
}
