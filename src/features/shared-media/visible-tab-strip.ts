import type { ComponentRef } from 'react';
import type { View } from 'react-native';

/** The tab bar of the visible screen. It covers the content that scrolls beneath it. */
export const visibleTabStrip: { current: ComponentRef<typeof View> | null } = { current: null };
