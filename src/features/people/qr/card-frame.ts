import { qrCardHeight } from './qr-card';

export const getPanelHeight = (height: number) => Math.round(0.46 * height);

/** Returns the frame of the card, centred in the space that the lower bars or a panel leave. */
export function getCardFrame(
  { width, height }: { width: number; height: number },
  insets: { top: number; bottom: number },
  hasPanel: boolean,
) {
  const top = insets.top + 64;
  const reservedHeight = hasPanel ? getPanelHeight(height) + 12 : insets.bottom + 96;
  const availableHeight = height - reservedHeight - top;
  const maxWidth = Math.min(0.74 * width, 340);
  const cardWidth =
    qrCardHeight(maxWidth) > availableHeight - 16 ? Math.max(0, (availableHeight - 16) / 1.2) : maxWidth;
  return {
    x: (width - cardWidth) / 2,
    y: top + (availableHeight - qrCardHeight(cardWidth)) / 2,
    width: cardWidth,
  };
}
