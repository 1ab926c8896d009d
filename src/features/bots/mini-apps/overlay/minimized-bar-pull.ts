import { makeMutable } from 'react-native-reanimated';

export const NO_PULL = -1;

/** How far the bar of minimised mini apps is pulled up. The active sheet follows it. */
export const miniAppPull = makeMutable(NO_PULL);
