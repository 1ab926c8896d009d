import './scroll-margin.css';

const createHeightRef = (name: string) => (height: number) => (element: unknown) =>
  (element as HTMLElement | null)?.style.setProperty(name, `${height}px`);

export const topScrollMarginRef = createHeightRef('--band-height');
export const bottomScrollMarginRef = createHeightRef('--button-height');
