import { QR_CARD_RATIO, qrCardHeight } from './qr-card';

/** Reserved for the buttons above and below the card. */
const TOP_BUTTONS_HEIGHT = 64;
const BOTTOM_BUTTONS_HEIGHT = 96;
const PANEL_GAP = 12;
/** Vertical margins of the card, both together. */
const CARD_MARGINS = 16;
const MAX_CARD_WIDTH = 340;

export const getPanelHeight = (height: number) => Math.round(0.46 * height);

/** Returns the frame of the card, centred in the space that the lower bars or a panel leave. */
export function getCardFrame(
  { width, height }: { width: number; height: number },
  insets: { top: number; bottom: number },
  hasPanel: boolean,
) {
  const top = insets.top + TOP_BUTTONS_HEIGHT;
  const reservedHeight = hasPanel
    ? getPanelHeight(height) + PANEL_GAP
    : insets.bottom + BOTTOM_BUTTONS_HEIGHT;
  const availableHeight = height - reservedHeight - top;
  const widthThatFits = Math.max(0, (availableHeight - CARD_MARGINS) / QR_CARD_RATIO);
  const cardWidth = Math.min(0.74 * width, MAX_CARD_WIDTH, widthThatFits);
  return {
    x: (width - cardWidth) / 2,
    y: top + (availableHeight - qrCardHeight(cardWidth)) / 2,
    width: cardWidth,
  };
}
