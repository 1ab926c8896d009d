import type { ReactNode, Ref } from 'react';
import { CHAT_CHROME_HEADER_HEIGHT } from '@/ui/wide-measures';

/** Share of the window height, until a keyboard has reported its own height. */
const PANEL_HEIGHT_RATIO = 0.4;
const MIN_BAR_HEIGHT = 64;

export interface KeyboardSpaceHandle {
  /** A keyboard that opens now belongs to the input. */
  recordInputTouch(): void;
}

export interface KeyboardSpaceProps {
  /** Phones only. */
  ref?: Ref<KeyboardSpaceHandle>;
  /** Height of the composer bar above. */
  barHeight: number;
  /** Height of the emoji panel, unless it is expanded. */
  panelHeight: number;
  isInputFocused: boolean;
  isPanelOpen: boolean;
  /** A menu temporarily takes the place of the keyboard. */
  isKeyboardReplaced?: boolean;
  /** The panel extends up to the chat header. */
  isExpanded: boolean;
  /** Called when the system closes the keyboard while the input is in use. */
  onKeyboardHidden(): void;
  /** Called when the user returns to the app. */
  onReturn(): void;
  /** The emoji panel. */
  children: ReactNode;
}

export const getDefaultPanelHeight = (windowHeight: number) => Math.round(PANEL_HEIGHT_RATIO * windowHeight);

export const getExpandedPanelHeight = (windowHeight: number, topInset: number, barHeight: number) =>
  windowHeight - topInset - CHAT_CHROME_HEADER_HEIGHT - Math.max(MIN_BAR_HEIGHT, barHeight);
