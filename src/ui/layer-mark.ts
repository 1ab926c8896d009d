import type { ViewProps } from 'react-native';

/** For what lies over the page and is no dialog by itself, like the ground of a menu. */
export const layerMark = { dataSet: { layer: true } } as ViewProps;

/** For what lies over others to hear presses, and hides nothing. */
export const seeThrough = { dataSet: { seeThrough: true } } as ViewProps;

/** In a browser, all that lies over the page. */
export const LAYERS = '[aria-modal="true"], [data-layer]';
