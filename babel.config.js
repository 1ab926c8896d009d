/**
 * Functions that run on the phone's drawing thread travel there as text. A page has no such thread: without the texts
 * its scripts are a quarter smaller.
 */
module.exports = (api) => {
  const isWeb = api.caller((caller) => caller?.platform === 'web');
  const expo = ['babel-preset-expo', { web: { worklets: false, reanimated: false } }];
  const worklets = { plugins: [['react-native-worklets/plugin', { omitNativeOnlyData: true }]] };
  // Presets run from the last to the first.
  return { presets: isWeb ? [() => worklets, expo] : [expo] };
};
