// System dependencies of the tests and the bench: Chromium, an emoji font, Java, and Google's Android
// manifest merger.
import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, renameSync, rmSync } from 'node:fs';
import path from 'node:path';
import { chromium } from 'playwright-core';

const succeeds = (command, ...args) => spawnSync(command, args, { stdio: 'ignore' }).status === 0;

function exitWithError(text) {
  console.error(text);
  process.exit(1);
}

const missingPackages = [];

if (succeeds('grep', '-qi', 'ubuntu', '/etc/os-release')) {
  // Ubuntu ships Chromium only as a snap, which tests cannot drive. Playwright downloads only what is
  // missing, even after an interrupted run. Installing the libraries asks for a password.
  const libraries = existsSync(chromium.executablePath()) ? [] : ['--with-deps'];
  const { status } = spawnSync('playwright', ['install', ...libraries, 'chromium'], { stdio: 'inherit' });
  if (status !== 0) exitWithError('Could not download Chromium: check the network connection and try again.');
} else {
  missingPackages.push(...['chromium', 'chromium-headless-shell'].filter((name) => !succeeds('which', name)));
}

if (!succeeds('sh', '-c', 'fc-list | grep -qi "color emoji"')) missingPackages.push('fonts-noto-color-emoji');
if (!succeeds('java', '-version')) missingPackages.push('default-jre-headless');

if (missingPackages.length > 0) {
  const command = `apt-get install -y ${missingPackages.join(' ')}`;
  if (process.getuid?.() !== 0 || !succeeds('which', 'apt-get')) {
    exitWithError(`Missing ${missingPackages.join(' and ')}. Run "sudo ${command}" and try again.`);
  }
  console.log(`Installing ${missingPackages.join(' and ')} …`);
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  try {
    execFileSync('apt-get', ['update', '-qq'], { stdio: 'ignore', env });
    execFileSync('apt-get', ['install', '-y', '-qq', ...missingPackages], {
      stdio: ['ignore', 'ignore', 'inherit'],
      env,
    });
  } catch {
    exitWithError(`"${command}" failed: check the network connection and try again.`);
  }
}

export const mergerFolder = 'node_modules/.cache/manifest-merger';
const MERGER_PACKAGES = ['libgradle-android-plugin-java', 'libandroid-tools-common-java', 'libguava-java'];

if (!existsSync(mergerFolder)) {
  console.log('Downloading the Android manifest merger …');
  mkdirSync(path.dirname(mergerFolder), { recursive: true });
  const downloadFolder = mkdtempSync(path.resolve(`${mergerFolder}-`));
  const download = () => {
    const args = ['download', '-o', 'APT::Sandbox::User=root', ...MERGER_PACKAGES];
    return spawnSync('apt-get', args, { cwd: downloadFolder, stdio: 'ignore' }).status === 0;
  };
  // Unpacks the packages only: installing the first one would pull in 130 others.
  const isDownloaded =
    (download() || (succeeds('apt-get', 'update') && download())) &&
    readdirSync(downloadFolder).every((name) =>
      succeeds('dpkg', '-x', path.join(downloadFolder, name), path.join(downloadFolder, 'unpacked')),
    );
  // Moved into place last, so an interrupted download is repeated.
  if (isDownloaded) renameSync(path.join(downloadFolder, 'unpacked/usr/share/java'), mergerFolder);
  rmSync(downloadFolder, { recursive: true, force: true });
  if (!isDownloaded)
    exitWithError(
      `Could not download ${MERGER_PACKAGES.join(', ')}: check the network connection and try again.`,
    );
}
