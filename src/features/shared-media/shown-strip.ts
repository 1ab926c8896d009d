import type { ComponentRef } from 'react';
import type { View } from 'react-native';

/** The strip of tabs in view: what scrolls beneath it is out of sight. */
export const shownStrip: { current: ComponentRef<typeof View> | null } = { current: null };
