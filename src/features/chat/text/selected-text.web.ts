import type { ViewProps } from 'react-native';
import type { MessageRow } from '@/model/types/timeline';

/** Returns the text selected inside a matching element; null if nothing is selected, or more than that. */
function getSelectedTextWithin(selector: string): string | null {
  const selection = window.getSelection();
  const text = selection?.toString().trim();
  if (!selection || !text || selection.rangeCount === 0) return null;
  const container = selection.getRangeAt(0).commonAncestorContainer;
  const element = container instanceof Element ? container : container.parentElement;
  return element?.closest(selector) ? text : null;
}

export const getSelectedTextInMessage = (row: MessageRow): string | null =>
  getSelectedTextWithin(`[data-message="${CSS.escape(row.key)}"]`);

export const isMessageTextSelected = (): boolean => getSelectedTextWithin('[data-message]') !== null;

/**
 * Marks the view that contains a message's text. Mobile browsers redirect taps to the nearest clickable
 * element, such as the author's name above, so the text must be clickable too. The message handles the click.
 */
export function getMessageTextProps(row: Pick<MessageRow, 'key'>): ViewProps {
  return { dataSet: { message: row.key }, onClick: () => {} } as ViewProps;
}
