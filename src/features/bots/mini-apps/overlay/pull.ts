import { makeMutable } from 'react-native-reanimated';

export const NO_PULL = -1;

/** How far the bar of the minimised mini apps has been pulled up. The sheet in front follows it. */
export const miniAppPull = makeMutable(NO_PULL);
