import type { RefObject } from 'react';
import type { HostInstance } from 'react-native';

export interface SuggestionKeyHandlers {
  /** Returns true if the key was meant for the list: the field then ignores it. */
  onKeyDown(key: string): boolean;
  onTextChange(): void;
}

/** Handles the keys of the text field in the list's container while the list is open. Phones have none. */
export function useSuggestionKeys(
  _list: RefObject<HostInstance | null>,
  _isOpen: boolean,
  _keys: SuggestionKeyHandlers,
) {}
