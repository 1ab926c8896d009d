/** Exists in development only: a release build neither shows nor contains the page. */
export default __DEV__ ? require('@/features/dev/controls-page').ControlsPage : () => null;
