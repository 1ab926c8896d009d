import type { ReactNode, Ref } from 'react';
import { CHAT_CHROME_HEADER_HEIGHT } from '@/ui/wide-measures';

/** Of the window, while no keyboard has shown its own height. */
const PANEL_SHARE = 0.4;
const LEAST_BAR_HEIGHT = 64;

export interface KeyboardSpaceHandle {
  /** A keyboard that opens now is the input's. */
  noteInputTouch(): void;
}

export interface KeyboardSpaceProps {
  /** Phones only. */
  ref?: Ref<KeyboardSpaceHandle>;
  /** Of the composer's bar above. */
  barHeight: number;
  /** Of the emoji panel, unless it has grown. */
  panelHeight: number;
  isInputFocused: boolean;
  isPanelOpen: boolean;
  /** A menu has the keyboard's place for a moment, and gives it back. */
  isLent?: boolean;
  /** The panel reaches up to the chat's header. */
  isExpanded: boolean;
  /** The system has put the keyboard away while the input was in use. */
  onKeyboardGone(): void;
  /** The user has come back to the app. */
  onReturn(): void;
  /** The emoji panel. */
  children: ReactNode;
}

export const firstPanelHeight = (windowHeight: number) => Math.round(PANEL_SHARE * windowHeight);

export const expandedPanelHeight = (windowHeight: number, topInset: number, barHeight: number) =>
  windowHeight - topInset - CHAT_CHROME_HEADER_HEIGHT - Math.max(LEAST_BAR_HEIGHT, barHeight);
