/** Height of the card divided by its width. */
export const QR_CARD_RATIO = 1.2;

export const qrCardHeight = (width: number) => width * QR_CARD_RATIO;

/** Returns the layout of the white card, relative to its top left corner. */
export function layoutQrCard(width: number, count: number, label: string) {
  const height = qrCardHeight(width);
  const quietZone = 0.1 * width;
  const codeSide = 0.8 * width;
  const centre = quietZone + codeSide / 2;
  const plateSide = 0.22 * codeSide;
  const logoSide = 0.8 * plateSide;
  const fontSize = Math.min(0.09 * width, (1.05 * codeSide) / Math.max(1, 0.62 * label.length));
  return {
    width,
    height,
    quietZone,
    codeSide,
    fontSize,
    radius: 0.1 * width,
    moduleSide: codeSide / count,
    plate: { offset: centre - plateSide / 2, side: plateSide, radius: 0.28 * plateSide },
    logo: { offset: centre - logoSide / 2, side: logoSide, radius: 0.26 * logoSide },
    baseline: quietZone + codeSide + 0.42 * (height - quietZone - codeSide) + 0.36 * fontSize,
  };
}
