import type { ViewProps } from 'react-native';
import type { MessageRow } from '@/model/types/timeline';

/** On phones, part of a message cannot be selected. */
export function getSelectedTextInMessage(_row: MessageRow): string | null {
  return null;
}

export const isMessageTextSelected = (): boolean => false;

/** Marks the view that contains a message's text. */
export function getMessageTextProps(_row: Pick<MessageRow, 'key'>): ViewProps {
  return {};
}
