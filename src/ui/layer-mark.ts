import type { ViewProps } from 'react-native';

/** For something over the page that is not a dialog itself, such as the backdrop of a menu. */
export const layerMark = { dataSet: { layer: true } } as ViewProps;

/** For something that covers others to receive clicks, but hides nothing. */
export const seeThrough = { dataSet: { seeThrough: true } } as ViewProps;

/** Selects everything over the page, in browsers. */
export const LAYER_SELECTOR = '[aria-modal="true"], [data-layer]';
