/**
 * Functions that run on the UI thread of a phone are sent there as source text. The web has no such thread:
 * without the texts its scripts are a quarter smaller.
 */
module.exports = (api) => {
  const isWeb = api.caller((caller) => caller?.platform === 'web');
  const expo = ['babel-preset-expo', { web: { worklets: false, reanimated: false } }];
  const worklets = { plugins: [['react-native-worklets/plugin', { omitNativeOnlyData: true }]] };
  // Presets run in reverse order.
  return { presets: isWeb ? [() => worklets, expo] : [expo] };
};
