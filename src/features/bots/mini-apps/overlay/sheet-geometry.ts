import type { EdgeInsets } from 'react-native-safe-area-context';
import type { MiniAppUi } from '@/store/mini-app-store';

/** Also the height of the buttons that float over a full-screen page. */
export const MINI_APP_HEADER_HEIGHT = 52;

const POPUP_WIDTH = 1024;
/** Above and below a popup together. */
const POPUP_MARGINS = 64;
const COMPACT_HEIGHT_RATIO = 0.55;
const GAP_ABOVE_KEYBOARD = 48;
const GAP_ABOVE_SHEET = 8;
const BUTTON_BAR_HEIGHT = 76;
/** Second button in a column, plus the gap to the first. */
const SECOND_ROW_HEIGHT = 56;

export interface AvailableArea {
  width: number;
  height: number;
  insets: EdgeInsets;
  /** Height of the on-screen keyboard, 0 while it is closed. */
  keyboard: number;
  /** The whole window belongs to the mini app. */
  isSeparateWindow: boolean;
}

export interface SheetGeometry {
  isPopup: boolean;
  width: number;
  height: number;
  /** Distance from the top of the window. */
  top: number;
  /** Space kept free below the sheet. */
  bottomInset: number;
  /** Height of the client's button bar below the page, 0 without buttons. */
  buttonBar: number;
  /** Height left for the page. */
  viewport: number;
}

export const isButtonColumn = ({ secondaryButton: { position } }: Pick<MiniAppUi, 'secondaryButton'>) =>
  position === 'top' || position === 'bottom';

/** Computes a mini app's position and size in the window, and the height left for its page. */
export function getSheetGeometry(area: AvailableArea, ui: MiniAppUi): SheetGeometry {
  const { insets, keyboard } = area;
  const isPopup = !area.isSeparateWindow && area.width > POPUP_WIDTH && !ui.fullscreen;
  const bottomInset = keyboard > 0 ? keyboard + GAP_ABOVE_KEYBOARD : 0;
  const topInset = ui.fullscreen ? 0 : insets.top + GAP_ABOVE_SHEET;
  const heightWithoutKeyboard = getHeightWithoutKeyboard(area, ui, isPopup);
  const height =
    bottomInset > 0
      ? Math.min(heightWithoutKeyboard, area.height - bottomInset - topInset)
      : heightWithoutKeyboard;
  const freeHeight = area.height - bottomInset - height;
  const buttonBar = getButtonBarHeight(ui, keyboard > 0 ? 0 : insets.bottom);
  return {
    isPopup,
    width: isPopup ? POPUP_WIDTH : area.width,
    height,
    top: isPopup ? freeHeight / 2 : freeHeight,
    bottomInset,
    buttonBar,
    viewport: height - (ui.fullscreen ? 0 : MINI_APP_HEADER_HEIGHT) - buttonBar,
  };
}

function getHeightWithoutKeyboard(
  { height, insets, isSeparateWindow }: AvailableArea,
  ui: MiniAppUi,
  isPopup: boolean,
): number {
  if (isSeparateWindow || ui.fullscreen) return height;
  if (isPopup) return height - POPUP_MARGINS;
  return ui.expanded ? height - insets.top : Math.round(height * COMPACT_HEIGHT_RATIO);
}

function getButtonBarHeight(ui: MiniAppUi, bottom: number): number {
  const { mainButton, secondaryButton } = ui;
  if (!mainButton.isVisible && !secondaryButton.isVisible) return 0;
  const hasTwoRows = mainButton.isVisible && secondaryButton.isVisible && isButtonColumn(ui);
  return BUTTON_BAR_HEIGHT + (hasTwoRows ? SECOND_ROW_HEIGHT : 0) + bottom;
}
