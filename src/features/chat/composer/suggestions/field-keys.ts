import type { RefObject } from 'react';
import type { HostInstance } from 'react-native';

export interface FieldKeys {
  /** True when the key was meant for the list: the field does not hear it. */
  press(key: string): boolean;
  /** The text has changed. */
  type(): void;
}

/** The keys of the text field that stands in the same box as the list, while it is open. Phones have none. */
export function useFieldKeys(_list: RefObject<HostInstance | null>, _isOpen: boolean, _keys: FieldKeys) {}
