import { createContext, useContext } from 'react';

/** Replaces react-native-safe-area-context: a window without system bars. */
export const SafeAreaInsetsContext = createContext({ top: 0, right: 0, bottom: 0, left: 0 });
export const useSafeAreaInsets = () => useContext(SafeAreaInsetsContext);
