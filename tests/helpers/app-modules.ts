/**
 * Lets plain Node run the app's code below the screens: `@/` is `src/`, endings may be left out, and a
 * platform module's `.node.ts` variant comes first. Loaded with `--import` before anything of the app.
 */
import { existsSync, readFileSync, statSync } from 'node:fs';
import { enableCompileCache, registerHooks } from 'node:module';
import path from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';

const source = path.resolve(import.meta.dirname, '../../src');
const ENDINGS = ['', '.node.ts', '.ts', '.tsx', '/index.ts'];

const isFile = (file: string) => existsSync(file) && statSync(file).isFile();

(globalThis as { __DEV__?: boolean }).__DEV__ = Boolean(process.env.KESTRUP_TEST_LOG);

enableCompileCache(); // the next process starts in half the time
registerHooks({
  resolve(specifier, context, nextResolve) {
    const parent = context.parentURL?.startsWith('file:') ? fileURLToPath(context.parentURL) : '';
    const target = specifier.startsWith('@/')
      ? path.join(source, specifier.slice(2))
      : specifier.startsWith('.') && parent.startsWith(source)
        ? path.resolve(path.dirname(parent), specifier)
        : null;
    const file = target && ENDINGS.map((ending) => target + ending).find(isFile);
    return file ? { url: pathToFileURL(file).href, shortCircuit: true } : nextResolve(specifier, context);
  },
  load(url, context, nextLoad) {
    if (!url.endsWith('.json') || url.includes('/node_modules/')) return nextLoad(url, context);
    const json = readFileSync(fileURLToPath(url), 'utf8');
    const names = Object.keys(JSON.parse(json)).map((name) => JSON.stringify(name));
    const exports = names.map((name, at) => `const v${at} = json[${name}]; export { v${at} as ${name} };`);
    const source = `const json = ${json};\nexport default json;\n${exports.join('\n')}`;
    return { format: 'module', source, shortCircuit: true };
  },
});
