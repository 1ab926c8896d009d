import './below-band.css';

const keep = (name: string) => (height: number) => (element: unknown) =>
  (element as HTMLElement | null)?.style.setProperty(name, `${height}px`);

export const belowBand = keep('--band-height');
export const aboveButton = keep('--button-height');
