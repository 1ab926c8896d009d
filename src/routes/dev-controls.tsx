import { Index } from '@/features/auth/index-screen';

/** Exists in development only: a release build does not contain the page and leads home. */
export default __DEV__ ? require('@/features/dev/controls-page').ControlsPage : Index;
