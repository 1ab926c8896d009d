// What the browser tests and the bench need of the machine itself: Chromium and a font with emoji.
import { execFileSync, spawnSync } from 'node:child_process';

const has = (command, ...args) => spawnSync(command, args, { stdio: 'ignore' }).status === 0;

const missing = [];
if (!has('which', 'chromium')) missing.push('chromium');
if (!has('which', 'chromium-headless-shell')) missing.push('chromium-headless-shell');
if (!has('sh', '-c', 'fc-list | grep -qi "color emoji"')) missing.push('fonts-noto-color-emoji');

if (missing.length > 0) {
  const command = `apt-get install -y ${missing.join(' ')}`;
  if (process.getuid?.() !== 0 || !has('which', 'apt-get')) {
    console.error(`This needs ${missing.join(' and ')}: run "sudo ${command}" and try again.`);
    process.exit(1);
  }
  console.log(`Installing ${missing.join(' and ')} …`);
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  try {
    execFileSync('apt-get', ['update', '-qq'], { stdio: 'ignore', env });
    execFileSync('apt-get', ['install', '-y', '-qq', ...missing], {
      stdio: ['ignore', 'ignore', 'inherit'],
      env,
    });
  } catch {
    console.error(`"${command}" failed: check the network and try again.`);
    process.exit(1);
  }
}
