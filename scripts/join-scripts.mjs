// The bundler cuts the scripts so that no page fetches anything twice or in vain, which gives the first screens over a
// hundred small files. What the same ones of them need is joined here: each file costs a start half a millisecond.
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';

const FOLDER = '/_expo/static/js/web/';
/** By the names of their files in src/routes. */
const FIRST_SCREENS = ['_layout', 'login', 'chats', '[chatId]'];

const SCRIPT = String.raw`"/_expo/static/js/web/[^"]+\.js"`;
/** What an import has to fetch, the imported file first. */
const LIST = new RegExp(String.raw`\[${SCRIPT}(?:,${SCRIPT})*\]`, 'g');

const screenOf = (script) => path.basename(script).replace(/-[0-9a-f]{32}\.js$/, '');

/** Answers by screen what it needs now. */
export function joinScripts(output) {
  const folder = path.join(output, FOLDER);
  const texts = new Map(
    readdirSync(folder).map((name) => [FOLDER + name, readFileSync(path.join(folder, name), 'utf8')]),
  );

  /** Of each script, the first screens that need it. */
  const users = new Map();
  for (const list of new Set([...texts.values()].flatMap((text) => text.match(LIST) ?? []))) {
    const scripts = JSON.parse(list);
    const screen = screenOf(scripts[0]);
    if (!FIRST_SCREENS.includes(screen)) continue;
    for (const script of scripts) users.set(script, (users.get(script) ?? new Set()).add(screen));
  }
  const groups = Map.groupBy(users.keys(), (script) => [...users.get(script)].sort().join());

  // Names tell the content, and what a script says of the others changes with every group.
  const grouping = JSON.stringify([...groups]);
  const nameFor = (start, text) =>
    `${FOLDER}${start}-${createHash('md5').update(grouping).update(text).digest('hex')}.js`;
  const newNames = new Map();
  for (const scripts of groups.values()) {
    const text = scripts.map((script) => texts.get(script)).join('\n');
    const name = nameFor('__joined', text);
    for (const script of scripts) {
      newNames.set(script, name);
      texts.delete(script);
    }
    texts.set(name, text);
  }
  for (const [name, text] of texts) {
    if (!text.includes(`"${FOLDER}`) || name.includes('/__joined-')) continue;
    newNames.set(name, nameFor(screenOf(name), text));
  }

  const newName = (name) => newNames.get(name) ?? name;
  const rename = (text) =>
    text
      .replace(LIST, (list) => JSON.stringify([...new Set(JSON.parse(list).map(newName))]))
      .replace(new RegExp(SCRIPT, 'g'), (script) => JSON.stringify(newName(JSON.parse(script))));
  for (const name of newNames.keys()) rmSync(path.join(output, name));
  for (const [name, text] of texts) writeFileSync(path.join(output, newName(name)), rename(text));
  const page = path.join(output, 'index.html');
  writeFileSync(page, rename(readFileSync(page, 'utf8')));
  const scriptsOf = (screen) =>
    new Set([...users.keys()].filter((script) => users.get(script).has(screen)).map(newName));
  return Object.fromEntries(FIRST_SCREENS.map((screen) => [screen, [...scriptsOf(screen)]]));
}
