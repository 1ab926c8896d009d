import type { Ref } from 'react';
import type { ComposerDocument } from './composer-document';
import type { FormatAction } from './format-actions';

export interface RichTextInputHandle {
  focus(): void;
  blur(): void;
  /** Phones show a menu of their own over selected text; the composer's takes its place. */
  setSystemMenu?(shown: boolean): void;
}

/** The field in which a message is written. Phones and browsers have one each, with these properties. */
export interface RichTextInputProps {
  document: ComposerDocument;
  placeholder: string;
  /** Something stands in its place: the keyboard passes over it. */
  isCovered?: boolean;
  onFocusChange(focused: boolean): void;
  /** A key or a menu of the system asked for a style. */
  onFormat(action: FormatAction): void;
  /** The send key of a keyboard. */
  onSubmit(): void;
  /** Browsers only. */
  onPasteFiles(files: File[]): void;
  ref?: Ref<RichTextInputHandle>;
}

export const INPUT_MIN_HEIGHT = 28;
export const INPUT_MAX_HEIGHT = 136;
