export const qrCardHeight = (width: number) => width * 1.2;

/** Returns the layout of the white card, relative to its top left corner. */
export function layoutQrCard(width: number, count: number, label: string) {
  const height = qrCardHeight(width);
  const quiet = 0.1 * width;
  const code = 0.8 * width;
  const centre = quiet + code / 2;
  const plate = 0.22 * code;
  const logo = 0.8 * plate;
  const fontSize = Math.min(0.09 * width, (1.05 * code) / Math.max(1, 0.62 * label.length));
  return {
    width,
    height,
    quiet,
    code,
    fontSize,
    radius: 0.1 * width,
    module: code / count,
    plate: { offset: centre - plate / 2, side: plate, radius: 0.28 * plate },
    logo: { offset: centre - logo / 2, side: logo, radius: 0.26 * logo },
    baseline: quiet + code + 0.42 * (height - quiet - code) + 0.36 * fontSize,
  };
}
