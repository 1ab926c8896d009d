import './below-band.css';

export const belowBand = (height: number) => (element: unknown) =>
  (element as HTMLElement | null)?.style.setProperty('--band-height', `${height}px`);
