import type { ViewProps } from 'react-native';
import type { MessageRow } from '@/model/types/timeline';

/** What the mouse has selected inside such an element; null when nothing, or more than it. */
function selectedTextWithin(selector: string): string | null {
  const selection = window.getSelection();
  const text = selection?.toString().trim();
  if (!selection || !text || selection.rangeCount === 0) return null;
  const around = selection.getRangeAt(0).commonAncestorContainer;
  const element = around instanceof Element ? around : around.parentElement;
  return element?.closest(selector) ? text : null;
}

export const selectedTextInMessage = (row: MessageRow): string | null =>
  selectedTextWithin(`[data-message="${CSS.escape(row.key)}"]`);

export const isMessageTextSelected = (): boolean => selectedTextWithin('[data-message]') !== null;

/**
 * Marks the view that holds a message's text. Browsers lead a finger to the nearest thing inside the message that hears
 * clicks, as the author's name above the text: the text has to be one, too. The message answers the click.
 */
export function messageTextMark(row: Pick<MessageRow, 'key'>): ViewProps {
  return { dataSet: { message: row.key }, onClick: () => {} } as ViewProps;
}
