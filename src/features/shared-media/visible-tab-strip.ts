import type { ComponentRef } from 'react';
import type { View } from 'react-native';

/** The visible strip of tabs. Content that scrolls beneath it is out of sight. */
export const visibleTabStrip: { current: ComponentRef<typeof View> | null } = { current: null };
