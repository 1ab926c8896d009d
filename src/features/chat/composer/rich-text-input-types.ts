import type { Ref } from 'react';
import type { ComposerDocument } from './composer-document';
import type { FormatAction } from './format-actions';

export interface RichTextInputHandle {
  focus(): void;
  blur(): void;
  /** Closes the phone's own menu for selected text, which the composer's menu replaces. */
  dismissSystemMenu?(): void;
  /** Lets the phone show its menu again. */
  releaseSystemMenu?(): void;
}

/** The text field of the composer. Native and web have separate implementations with these properties. */
export interface RichTextInputProps {
  document: ComposerDocument;
  placeholder: string;
  /** Something covers the field, so the Tab key skips it. */
  isCovered?: boolean;
  onFocusChange(focused: boolean): void;
  /** Called when a shortcut or a system menu requests a format. */
  onFormat(action: FormatAction): void;
  /** Called when the send key of a keyboard is pressed. */
  onSubmit(): void;
  /** Browsers only. */
  onPasteFiles(files: File[]): void;
  ref?: Ref<RichTextInputHandle>;
}

export const INPUT_MIN_HEIGHT = 28;
export const INPUT_MAX_HEIGHT = 136;
