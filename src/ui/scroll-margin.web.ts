import './scroll-margin.css';

const keep = (name: string) => (height: number) => (element: unknown) =>
  (element as HTMLElement | null)?.style.setProperty(name, `${height}px`);

export const topScrollMarginRef = keep('--band-height');
export const bottomScrollMarginRef = keep('--button-height');
