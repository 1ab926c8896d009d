import type { PhoneMenuTarget } from '@/store/phone-menu-store';
import { dialableNumber } from './text-tokens';
import { toWebUrl } from './to-web-url';

export const CARD_WIDTH = 220;
export const ITEM_HEIGHT = 50;
export const CARD_PADDING = 6;
export const CHIP_HEIGHT = 36;
export const MARGIN = 12;
const CARD_HEIGHT = 2 * (ITEM_HEIGHT + CARD_PADDING);
const GAP = 8;

/** Places a chip with the pressed text at the finger, and the card below it or, without space, above. */
export function layoutPhoneMenu(
  { x, y }: { x: number; y: number },
  { width, height }: { width: number; height: number },
) {
  const chipTop = Math.min(Math.max(MARGIN, y - CHIP_HEIGHT / 2), height - CHIP_HEIGHT - MARGIN);
  const below = chipTop + CHIP_HEIGHT + GAP;
  const fitsBelow = below + CARD_HEIGHT + MARGIN <= height;
  return {
    chipTop,
    cardLeft: Math.min(Math.max(MARGIN, x - CARD_WIDTH / 2), width - CARD_WIDTH - MARGIN),
    cardTop: fitsBelow ? below : Math.max(MARGIN, chipTop - GAP - CARD_HEIGHT),
  };
}

/** Returns the URL to open; null for anything other than a web page, phone number or email address. */
export function getUrlToOpen({ kind, phone, openUrl }: PhoneMenuTarget): string | null {
  if (kind === 'phone') return `tel:${dialableNumber(phone)}`;
  if (kind === 'email') return `mailto:${phone.trim()}`;
  return toWebUrl(openUrl ?? phone.trim());
}
