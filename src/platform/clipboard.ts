import * as Clipboard from 'expo-clipboard';
import { clockTick } from './haptics';

/** If given, `html` preserves the formatting for apps that support it. A haptic tick confirms the copy. */
export async function setClipboard(text: string, html?: string): Promise<void> {
  if (html) await Clipboard.setStringAsync(html, { inputFormat: Clipboard.StringFormat.HTML });
  else await Clipboard.setStringAsync(text);
  clockTick();
}

export function getClipboard(): Promise<string> {
  return Clipboard.getStringAsync();
}
