// The bundler cuts the scripts so that no page fetches anything twice or in vain, which gives the first screens over a
// hundred small files. What the same ones of them need is joined here: each file costs a start half a millisecond.
//
// A release should bring what has changed and no more. What the first screens need of packages therefore has scripts of its
// own, names tell the content alone, and no script names another: the very first one, which is small, tells each import
// what to fetch. That one is new with every build.
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';

const FOLDER = '/_expo/static/js/web/';
/** By the names of their files in src/routes. */
const FIRST_SCREENS = ['_layout', 'login', 'chats', '[chatId]'];

const SCRIPT = String.raw`"/_expo/static/js/web/[^"]+\.js"`;
/** An imported module and what has to be fetched for it, its own script first; or a worker's only script. */
const IMPORT = new RegExp(String.raw`"(\d+)":(${SCRIPT}|\[${SCRIPT}(?:,${SCRIPT})*\])`, 'g');
/** Those of packages have even numbers (metro.config.js). After the number stand those of the modules it needs. */
const PACKAGE_MODULE = /\},\d*[02468],(\[[\d,nul]*\]|\{[\d":,]*("paths":\{[^}]*\})?\})\);$/;

/** Where a module begins, or what a script does once it has them all. */
const STATEMENT = /\n(?=__d\(|__r\(|\(function\(\)\{var s=)/;
/** Tells the loader that the script is whole. */
const ENDING = /^\(function/;
/** In characters. For less, one more file costs more than it saves. */
const MUCH = 20_000;

const screenOf = (script) => path.basename(script).replace(/(-[0-9a-f]{16})?-[0-9a-f]{32}\.js$/, '');

/** Takes the names of scripts out of all of them. Answers by module what an import has to fetch. */
function takeNames(texts) {
  const scriptsOf = new Map();
  const workers = {};
  for (const [name, text] of texts) {
    const nameless = text.replace(IMPORT, (_, module, value) => {
      const scripts = JSON.parse(value);
      if (typeof scripts === 'string') workers[module] = scripts;
      // What the importer has anyway is missing in its list.
      else scriptsOf.set(module, new Set([...(scriptsOf.get(module) ?? []), ...scripts]));
      return `"${module}":scriptsOf[${module}]`;
    });
    texts.set(name, nameless);
  }
  return { scriptsOf, workers };
}

/** Answers by screen what it needs now. */
export function joinScripts(output) {
  const folder = path.join(output, FOLDER);
  const texts = new Map(
    readdirSync(folder).map((name) => [FOLDER + name, readFileSync(path.join(folder, name), 'utf8')]),
  );
  const { scriptsOf, workers } = takeNames(texts);
  const take = (name) => {
    rmSync(path.join(output, name));
    return texts.get(name);
  };
  const put = (start, text) => {
    const name = `${FOLDER}${start}-${createHash('md5').update(text).digest('hex')}.js`;
    writeFileSync(path.join(output, name), text);
    return name;
  };
  /** What belongs to packages apart, if it is much: most releases leave it as it is. */
  const putApart = (start, text) => {
    const parts = Map.groupBy(text.split(STATEMENT), (statement) => PACKAGE_MODULE.test(statement));
    const packages = (parts.get(true) ?? []).join('\n');
    if (packages.length < MUCH) return [put(start, text)];
    const own = parts.get(false);
    const ending = own.find((statement) => ENDING.test(statement)) ?? '';
    if (!ending && start === '__joined') throw new Error('The scripts of the bundler end in a new way.');
    return [put('__packages', `${packages}\n${ending}`), put(start, own.join('\n'))];
  };

  /** Of each script, the first screens that need it. */
  const users = new Map();
  for (const [first, ...others] of scriptsOf.values()) {
    const screen = screenOf(first);
    if (!FIRST_SCREENS.includes(screen)) continue;
    for (const script of [first, ...others]) users.set(script, (users.get(script) ?? new Set()).add(screen));
  }

  const newNames = new Map();
  const groups = Map.groupBy(users.keys(), (script) => [...users.get(script)].sort().join());
  for (const scripts of groups.values()) {
    const names = putApart('__joined', scripts.sort().map(take).join('\n'));
    for (const script of scripts) newNames.set(script, names);
  }
  for (const script of new Set([...scriptsOf.values()].flatMap((scripts) => [...scripts]))) {
    if (!newNames.has(script)) newNames.set(script, [put(screenOf(script), take(script))]);
  }
  const renamed = (scripts) => [...new Set([...scripts].flatMap((script) => newNames.get(script)))];

  const page = path.join(output, 'index.html');
  const html = readFileSync(page, 'utf8');
  const [first, app] = [...html.matchAll(/<script src="([^"]+)" defer>/g)].map(([, script]) => script);
  const imports = { ...workers };
  for (const [module, scripts] of scriptsOf) imports[module] = renamed(scripts);
  const scripts = [
    put('__first', `var scriptsOf=${JSON.stringify(imports)};\n${take(first)}`),
    ...putApart('index', take(app)),
  ];
  const tags = scripts.map((script) => `<script src="${script}" defer></script>`).join('');
  const written = html.replace(/(<script src="[^"]+" defer><\/script>\s*)+/, () => tags);
  writeFileSync(page, written);

  const needs = (screen) => [...users.keys()].filter((script) => users.get(script).has(screen));
  return Object.fromEntries(FIRST_SCREENS.map((screen) => [screen, renamed(needs(screen))]));
}
