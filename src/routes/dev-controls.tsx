import { Index } from '@/features/auth/index-screen';

/** Development only: a release build does not contain the page and redirects home. */
export default __DEV__ ? require('@/features/dev/controls-page').ControlsPage : Index;
