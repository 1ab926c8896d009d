// The bundler splits the scripts so that no page loads code twice or needlessly. That leaves over a hundred
// small files for the first screens, and each costs half a millisecond at startup. This script joins those
// that the same first screens need.
//
// A release should only change the files whose code has changed. Package code of the first screens therefore
// goes into separate scripts, file names depend only on content, and no script refers to another one by name:
// the small entry script knows which scripts each import has to load. Only that one changes with every build.
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';

const FOLDER = '/_expo/static/js/web/';
/** Names of their files in src/routes. */
const FIRST_SCREENS = ['_layout', 'login', 'chats', '[chatId]'];

const SCRIPT = String.raw`"/_expo/static/js/web/[^"]+\.js"`;
/** An imported module with the scripts to load for it, its own first; or a worker with its only script. */
const IMPORT = new RegExp(String.raw`"(\d+)":(${SCRIPT}|\[${SCRIPT}(?:,${SCRIPT})*\])`, 'g');
/**
 * The end of a package module: packages have even IDs (metro.config.js), followed by the IDs of their
 * dependencies.
 */
const PACKAGE_MODULE = /\},\d*[02468],(\[[\d,nul]*\]|\{[\d":,]*("paths":\{[^}]*\})?\})\);$/;

/** The start of a module, or of the code that runs once all modules of a script are defined. */
const STATEMENT = /\n(?=__d\(|__r\(|\(function\(\)\{var s=)/;
/** Reports to the loader that the script is complete. */
const END_STATEMENT = /^\(function/;
/** In characters. Below that, a separate file costs more than it saves. */
const MIN_SCRIPT_LENGTH = 20_000;

const getScreenName = (script) => path.basename(script).replace(/(-[0-9a-f]{16})?-[0-9a-f]{32}\.js$/, '');

/**
 * Removes the names of scripts from all scripts. Returns the scripts that each imported module has to load.
 */
function extractScriptNames(texts) {
  const scriptsOf = new Map();
  const workers = {};
  for (const [name, text] of texts) {
    const withoutNames = text.replace(IMPORT, (_, module, value) => {
      const scripts = JSON.parse(value);
      if (typeof scripts === 'string') workers[module] = scripts;
      // Each list omits the scripts that its importer has already loaded.
      else scriptsOf.set(module, new Set([...(scriptsOf.get(module) ?? []), ...scripts]));
      return `"${module}":scriptsOf[${module}]`;
    });
    texts.set(name, withoutNames);
  }
  return { scriptsOf, workers };
}

/** Returns the scripts that each screen needs after joining. */
export function mergeChunks(output) {
  const folder = path.join(output, FOLDER);
  const texts = new Map(
    readdirSync(folder).map((name) => [FOLDER + name, readFileSync(path.join(folder, name), 'utf8')]),
  );
  const { scriptsOf, workers } = extractScriptNames(texts);
  const removeScript = (name) => {
    rmSync(path.join(output, name));
    return texts.get(name);
  };
  const writeScript = (namePrefix, text) => {
    const name = `${FOLDER}${namePrefix}-${createHash('md5').update(text).digest('hex')}.js`;
    writeFileSync(path.join(output, name), text);
    return name;
  };
  /** Moves package code to a separate script if there is enough of it: most releases leave it unchanged. */
  const writeWithSeparatePackages = (namePrefix, text) => {
    const parts = Map.groupBy(text.split(STATEMENT), (statement) => PACKAGE_MODULE.test(statement));
    const packages = (parts.get(true) ?? []).join('\n');
    if (packages.length < MIN_SCRIPT_LENGTH) return [writeScript(namePrefix, text)];
    const appStatements = parts.get(false);
    const endStatement = appStatements.find((statement) => END_STATEMENT.test(statement)) ?? '';
    if (!endStatement && namePrefix === '__joined')
      throw new Error(
        'The bundler’s output no longer ends as expected: adapt END_STATEMENT in scripts/merge-chunks.mjs.',
      );
    return [
      writeScript('__packages', `${packages}\n${endStatement}`),
      writeScript(namePrefix, appStatements.join('\n')),
    ];
  };

  /** The first screens that need each script. */
  const screensByScript = new Map();
  for (const [ownScript, ...dependencies] of scriptsOf.values()) {
    const screen = getScreenName(ownScript);
    if (!FIRST_SCREENS.includes(screen)) continue;
    for (const script of [ownScript, ...dependencies])
      screensByScript.set(script, (screensByScript.get(script) ?? new Set()).add(screen));
  }

  const newNames = new Map();
  const groups = Map.groupBy(screensByScript.keys(), (script) =>
    [...screensByScript.get(script)].sort().join(),
  );
  for (const scripts of groups.values()) {
    const names = writeWithSeparatePackages('__joined', scripts.sort().map(removeScript).join('\n'));
    for (const script of scripts) newNames.set(script, names);
  }
  for (const script of new Set([...scriptsOf.values()].flatMap((scripts) => [...scripts]))) {
    if (!newNames.has(script))
      newNames.set(script, [writeScript(getScreenName(script), removeScript(script))]);
  }
  const getNewNames = (scripts) => [...new Set([...scripts].flatMap((script) => newNames.get(script)))];

  const page = path.join(output, 'index.html');
  const html = readFileSync(page, 'utf8');
  const pageScripts = [...html.matchAll(/<script src="([^"]+)" defer>/g)].map(([, script]) => script);
  // Otherwise the page would not start, or would load its first screen late.
  if (pageScripts.length !== 2 || screensByScript.size === 0)
    throw new Error('The bundler’s output is not as expected: adapt scripts/merge-chunks.mjs.');
  const [runtimeScript, appScript] = pageScripts;
  const imports = { ...workers };
  for (const [module, scripts] of scriptsOf) imports[module] = getNewNames(scripts);
  const scripts = [
    writeScript('__first', `var scriptsOf=${JSON.stringify(imports)};\n${removeScript(runtimeScript)}`),
    ...writeWithSeparatePackages('index', removeScript(appScript)),
  ];
  const tags = scripts.map((script) => `<script src="${script}" defer></script>`).join('');
  const newHtml = html.replace(/(<script src="[^"]+" defer><\/script>\s*)+/, () => tags);
  writeFileSync(page, newHtml);

  const listScripts = (screen) =>
    [...screensByScript.keys()].filter((script) => screensByScript.get(script).has(screen));
  return Object.fromEntries(FIRST_SCREENS.map((screen) => [screen, getNewNames(listScripts(screen))]));
}
