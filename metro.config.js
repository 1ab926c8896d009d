const { createHash } = require('node:crypto');
const { readFileSync, writeFileSync } = require('node:fs');
const path = require('node:path');
const { getDefaultConfig } = require('expo/metro-config');

const config = getDefaultConfig(__dirname);
config.resolver.assetExts.push('wasm');
// What was compiled with other settings must not come out of the cache.
config.cacheVersion = readFileSync(`${__dirname}/babel.config.js`, 'utf8');

/**
 * A module has the same number in every build of the page: a new file must not change the scripts of all others. Those of
 * packages are even, by which scripts/join-scripts.mjs knows them. The bundler puts modules in the order of their numbers,
 * and a script compresses better when neighbours stay neighbours.
 */
function numberByPath() {
  const numbers = new Map();
  const taken = new Set();
  // Whose licences go along with the page, scripts/build-web.mjs learns from this.
  process.on('exit', () => writeFileSync(process.env.KESTRUP_MODULES, JSON.stringify([...numbers.keys()])));
  const placeOf = (text, places) => createHash('md5').update(text).digest().readUInt32LE() % places;
  return (file) => {
    if (numbers.has(file)) return numbers.get(file);
    const name = path.relative(__dirname, file);
    const folder = path.dirname(name);
    const area = folder.split(path.sep, 3).join('/');
    const isOwn = !name.startsWith('..') && !name.startsWith('node_modules');
    // Two in one place are rare, and only the second of them depends on the first.
    let place = (placeOf(area, 512) * 16 + placeOf(folder, 16)) * 256 + placeOf(name, 256);
    while (taken.has(place)) place += 1;
    taken.add(place);
    numbers.set(file, 2 * place + (isOwn ? 1 : 0));
    return numbers.get(file);
  };
}
// Only the page: small numbers make the phone's bundle smaller.
if (process.env.KESTRUP_BUILD === 'page') config.serializer.createModuleIdFactory = numberByPath;

/** The package compares versions at each start and brings `semver` for that. For the page it is done here. */
const VERSION_CHECK = 'react-native-reanimated/scripts/validate-worklets-version';
const versions = require(VERSION_CHECK)(require('react-native-reanimated/package.json').version);
if (!versions.ok) throw new Error(versions.message);
/** What packages ask for by these names the page has no use for; in `scripts/left-out` stands what they get. */
const LEFT_OUT = {
  [VERSION_CHECK]: 'version-check.js',
  './abstract/frost.js': 'group-signatures.js',
  './abstract/oprf.js': 'group-signatures.js',
  '../../vendor/react-helmet-async/lib': 'document-heads.js',
};
config.resolver.resolveRequest = (context, name, platform) =>
  platform === 'web' && Object.hasOwn(LEFT_OUT, name)
    ? { type: 'sourceFile', filePath: `${__dirname}/scripts/left-out/${LEFT_OUT[name]}` }
    : context.resolveRequest(context, name, platform);

// Nothing of these folders belongs into the app, and a change there must not reload it.
const root = __dirname.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
const others = new RegExp(`^${root}/(server|tests|bench|dist|\\.data|\\.git)/`);
config.resolver.blockList = [config.resolver.blockList, others].flat().filter(Boolean);

module.exports = config;
