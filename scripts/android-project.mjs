// Generates the Android project like a build does, and merges the manifests of all libraries into the app's.
// This is the step at which a build fails if a library conflicts with app.config.ts. Compiles nothing.
import { execFileSync, spawnSync } from 'node:child_process';
import {
  cpSync,
  existsSync,
  globSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';

import { mergerFolder } from './test-tools.mjs'; // downloads the merger if it is missing

/** Stands in for libraries that only a real build downloads: some of them enable backups or RTL layouts. */
const OTHER_LIBRARY = `<manifest xmlns:android="http://schemas.android.com/apk/res/android">
  <application android:allowBackup="true" android:supportsRtl="true" />
</manifest>`;

const folder = mkdtempSync(path.join(tmpdir(), 'kestrup-android-'));
let status = 1;
try {
  // Works in a copy, because the command rewrites package.json and leaves the generated project in its
  // working directory.
  for (const name of ['package.json', 'app.config.ts', 'scripts']) {
    cpSync(name, path.join(folder, name), { recursive: true });
  }
  for (const name of ['assets', 'node_modules']) symlinkSync(path.resolve(name), path.join(folder, name));
  execFileSync('expo', ['prebuild', '--platform', 'android', '--no-install'], {
    cwd: folder,
    stdio: ['ignore', 'ignore', 'inherit'],
    env: { ...process.env, EXPO_PUBLIC_SHORT_LINK_SITE: 'https://kestrup.example' },
  });

  // Expo also ships prebuilt versions of its packages, which would bypass our patches.
  const { modules, configuration } = JSON.parse(
    execFileSync('expo-modules-autolinking', ['resolve', '--platform', 'android', '--json'], { cwd: folder }),
  );
  const buildable = modules.filter(({ projects = [] }) => projects.some(({ publication }) => publication));
  const patches = globSync('patches/*.patch').map((file) => readFileSync(file, 'utf8'));
  for (const { packageName } of buildable) {
    const isPatched = patches.some((text) => text.includes(`/node_modules/${packageName}/android/`));
    if (isPatched && !configuration?.buildFromSource.includes(packageName)) {
      throw new Error(`package.json must list ${packageName} as built from source, because it is patched.`);
    }
  }

  const manifests = {
    app: readFileSync(path.join(folder, 'android/app/src/main/AndroidManifest.xml'), 'utf8'),
    'other-library': OTHER_LIBRARY,
  };
  for (const file of globSync('node_modules/{*,@*/*}/android/src/main/AndroidManifest.xml')) {
    manifests[file.split('/').slice(1, -4).join('-')] = readFileSync(file, 'utf8');
  }
  const [app, ...libraries] = Object.entries(manifests).map(([name, text], index) => {
    const file = path.join(folder, `${name}.xml`);
    // The merger requires a package name, which the build assigns to each library.
    const withoutPackage = text.replace(/\spackage="[^"]*"/, '');
    writeFileSync(file, withoutPackage.replace('<manifest', `<manifest package="app.part${index}"`));
    return file;
  });
  const merged = path.join(folder, 'merged.xml');
  const mergeResult = spawnSync(
    'java',
    [
      ...['-cp', `${mergerFolder}/*`, 'com.android.manifmerger.Merger', '--log', 'ERROR'],
      ...['--main', app, '--libs', libraries.join(':'), '--out', merged],
      ...['--placeholder', 'applicationId=app.kestrup'],
    ],
    // Without a locale, Java cannot open files in a folder with a Russian name.
    { encoding: 'utf8', env: { ...process.env, LC_ALL: 'C.UTF-8' } },
  );
  // The merger exits successfully even after a conflict, but then writes no file.
  if (existsSync(merged)) status = 0;
  else console.error(mergeResult.error?.message ?? `${mergeResult.stdout}${mergeResult.stderr}`);
} finally {
  rmSync(folder, { recursive: true, force: true });
}
process.exit(status);
