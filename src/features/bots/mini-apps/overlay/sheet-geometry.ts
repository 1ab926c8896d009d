import type { EdgeInsets } from 'react-native-safe-area-context';
import type { MiniAppUi } from '@/store/mini-app-store';

/** Also the height of the buttons that float over a full-screen page. */
export const MINI_APP_HEADER_HEIGHT = 52;

const POPUP_WIDTH = 1024;
const POPUP_MARGINS = 64;
const COMPACT_SHARE = 0.55;
const ROOM_ABOVE_KEYBOARD = 48;
const ROOM_ABOVE_SHEET = 8;
const BUTTON_BAR_HEIGHT = 76;
/** Second button in a column, plus the gap to the first. */
const SECOND_ROW_HEIGHT = 56;

export interface Stage {
  width: number;
  height: number;
  insets: EdgeInsets;
  /** Height of the on-screen keyboard, 0 while it is closed. */
  keyboard: number;
  /** The whole window belongs to the mini app. */
  isWindow: boolean;
}

export interface SheetGeometry {
  isPopup: boolean;
  width: number;
  height: number;
  /** Distance from the top of the window. */
  top: number;
  /** Space kept free below the sheet. */
  below: number;
  /** Height of the client's button bar below the page, 0 without buttons. */
  buttonBar: number;
  /** Height left for the page. */
  viewport: number;
}

export const isButtonColumn = ({ secondaryButton: { position } }: Pick<MiniAppUi, 'secondaryButton'>) =>
  position === 'top' || position === 'bottom';

/** Computes a mini app's position and size in the window, and the height left for its page. */
export function sheetGeometry(stage: Stage, ui: MiniAppUi): SheetGeometry {
  const { insets, keyboard } = stage;
  const isPopup = !stage.isWindow && stage.width > POPUP_WIDTH && !ui.fullscreen;
  const below = keyboard > 0 ? keyboard + ROOM_ABOVE_KEYBOARD : 0;
  const above = ui.fullscreen ? 0 : insets.top + ROOM_ABOVE_SHEET;
  const usual = usualHeight(stage, ui, isPopup);
  const height = below > 0 ? Math.min(usual, stage.height - below - above) : usual;
  const buttonBar = buttonBarHeight(ui, keyboard > 0 ? 0 : insets.bottom);
  return {
    isPopup,
    width: isPopup ? POPUP_WIDTH : stage.width,
    height,
    top: (stage.height - below - height) / (isPopup ? 2 : 1),
    below,
    buttonBar,
    viewport: height - (ui.fullscreen ? 0 : MINI_APP_HEADER_HEIGHT) - buttonBar,
  };
}

function usualHeight({ height, insets, isWindow }: Stage, ui: MiniAppUi, isPopup: boolean): number {
  if (isWindow || (ui.fullscreen && !isPopup)) return height;
  if (isPopup) return height - POPUP_MARGINS;
  return ui.expanded ? height - insets.top : Math.round(height * COMPACT_SHARE);
}

function buttonBarHeight(ui: MiniAppUi, bottom: number): number {
  const { mainButton, secondaryButton } = ui;
  if (!mainButton.isVisible && !secondaryButton.isVisible) return 0;
  const hasTwoRows = mainButton.isVisible && secondaryButton.isVisible && isButtonColumn(ui);
  return BUTTON_BAR_HEIGHT + (hasTwoRows ? SECOND_ROW_HEIGHT : 0) + bottom;
}
