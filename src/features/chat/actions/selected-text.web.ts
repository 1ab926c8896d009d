import type { ViewProps } from 'react-native';
import type { MessageRow } from '@/model/types/timeline';

/** What the mouse has selected inside this message; null when nothing, or more than it. */
export function selectedTextInMessage(row: MessageRow): string | null {
  const selection = window.getSelection();
  const text = selection?.toString().trim();
  if (!selection || !text || selection.rangeCount === 0) return null;
  const around = selection.getRangeAt(0).commonAncestorContainer;
  const element = around instanceof Element ? around : around.parentElement;
  return element?.closest(`[data-message="${CSS.escape(row.key)}"]`) ? text : null;
}

/** Marks the view that holds a message's text. */
export function messageTextMark(row: MessageRow): ViewProps {
  return { dataSet: { message: row.key } } as ViewProps;
}
