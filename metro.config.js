const { createHash } = require('node:crypto');
const { readFileSync, writeFileSync } = require('node:fs');
const path = require('node:path');
const { getDefaultConfig } = require('expo/metro-config');

const config = getDefaultConfig(__dirname);
config.resolver.assetExts.push('wasm');
// Invalidates the cache when the Babel settings change.
config.cacheVersion = readFileSync(`${__dirname}/babel.config.js`, 'utf8');

/**
 * Gives each module the same ID in every build of the web app, so that a new file does not change the scripts
 * of all others. Package modules have even IDs, which is how scripts/merge-chunks.mjs recognises them. The
 * bundler orders modules by ID, and scripts compress better when files of one folder stay together.
 */
function createIdsFromPaths() {
  const ids = new Map();
  const usedSlots = new Set();
  // scripts/build-web.mjs reads this list to collect the licences.
  process.on('exit', () => writeFileSync(process.env.KESTRUP_MODULES, JSON.stringify([...ids.keys()])));
  const hashBelow = (text, limit) => createHash('md5').update(text).digest().readUInt32LE() % limit;
  return (file) => {
    if (ids.has(file)) return ids.get(file);
    const name = path.relative(__dirname, file);
    const folder = path.dirname(name);
    const area = folder.split(path.sep, 3).join('/');
    const isPackage = name.startsWith('..') || name.startsWith('node_modules');
    // Collisions are rare, and only the second module depends on the first.
    let slot = (hashBelow(area, 512) * 16 + hashBelow(folder, 16)) * 256 + hashBelow(name, 256);
    while (usedSlots.has(slot)) slot += 1;
    usedSlots.add(slot);
    const id = 2 * slot + (isPackage ? 0 : 1);
    ids.set(file, id);
    return id;
  };
}
// Only for the web: small IDs keep the Android bundle smaller.
if (process.env.KESTRUP_BUILD === 'page') config.serializer.createModuleIdFactory = createIdsFromPaths;

/**
 * On every start, react-native-reanimated checks whether react-native-worklets has a matching version, and
 * bundles `semver` for that. For the web, this check runs here instead, once per build.
 */
const VERSION_CHECK = 'react-native-reanimated/scripts/validate-worklets-version';
const versionCheck = require(VERSION_CHECK)(require('react-native-reanimated/package.json').version);
if (!versionCheck.ok) throw new Error(versionCheck.message);

/**
 * Modules that packages import but the web app does not need, with their replacements in `scripts/package-stubs`.
 */
const STUBS = {
  [VERSION_CHECK]: 'version-check.js',
  './abstract/frost.js': 'frost-oprf.js',
  './abstract/oprf.js': 'frost-oprf.js',
  '../../vendor/react-helmet-async/lib': 'helmet.js',
};
config.resolver.resolveRequest = (context, name, platform) =>
  platform === 'web' && Object.hasOwn(STUBS, name)
    ? { type: 'sourceFile', filePath: `${__dirname}/scripts/package-stubs/${STUBS[name]}` }
    : context.resolveRequest(context, name, platform);

// These folders are not part of the app, and changes there must not reload it.
const root = __dirname.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
const ignoredFolders = new RegExp(`^${root}/(server|tests|bench|dist|\\.data|\\.git)/`);
config.resolver.blockList = [config.resolver.blockList, ignoredFolders].flat().filter(Boolean);

module.exports = config;
