const { getDefaultConfig } = require('expo/metro-config');

const config = getDefaultConfig(__dirname);
config.resolver.assetExts.push('wasm');

// Nothing of these folders belongs into the app, and a change there must not reload it.
const root = __dirname.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
const others = new RegExp(`^${root}/(server|tests|bench|dist|\\.data|\\.git)/`);
config.resolver.blockList = [config.resolver.blockList, others].flat().filter(Boolean);

module.exports = config;
