const { readFileSync } = require('node:fs');
const { getDefaultConfig } = require('expo/metro-config');

const config = getDefaultConfig(__dirname);
config.resolver.assetExts.push('wasm');
// What was compiled with other settings must not come out of the cache.
config.cacheVersion = readFileSync(`${__dirname}/babel.config.js`, 'utf8');

// Nothing of these folders belongs into the app, and a change there must not reload it.
const root = __dirname.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
const others = new RegExp(`^${root}/(server|tests|bench|dist|\\.data|\\.git)/`);
config.resolver.blockList = [config.resolver.blockList, others].flat().filter(Boolean);

module.exports = config;
