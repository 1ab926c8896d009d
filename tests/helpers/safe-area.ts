import { createContext, useContext } from 'react';

/** In place of react-native-safe-area-context: a window without bars of the system. */
export const SafeAreaInsetsContext = createContext({ top: 0, right: 0, bottom: 0, left: 0 });
export const useSafeAreaInsets = () => useContext(SafeAreaInsetsContext);
