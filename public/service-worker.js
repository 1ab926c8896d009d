/*
 * Lets the installed app open at once and without a network. Each build has a cache of its own with all its files:
 * a new version is fetched beside the page in use and shown at the next start. The page in use keeps its own files
 * until then.
 */
importScripts('/built-files.js'); // self.BUILD = { version, files }

const PREFIX = 'kestrup-';
const CACHE = PREFIX + self.BUILD.version;

self.addEventListener('install', (event) => {
  event.waitUntil(fetchBuild().then(() => self.skipWaiting()));
});

async function fetchBuild() {
  const cache = await caches.open(CACHE);
  await Promise.all(
    self.BUILD.files.map(async (path) => {
      // Files that did not change are here already: their names tell their content.
      const known = /\.[0-9a-f]{20,}\.|-[0-9a-f]{20,}\./.test(path) && (await caches.match(path));
      const response = known || (await fetch(path, { cache: 'no-cache' }));
      if (!response.ok) throw new Error(`${path}: ${response.status}`);
      await cache.put(path, response);
    }),
  );
}

self.addEventListener('activate', (event) => {
  event.waitUntil(forgetOldBuilds().then(() => self.clients.claim()));
});

/** The build before this one stays for pages that are still open. */
async function forgetOldBuilds() {
  const builds = (await caches.keys()).filter((name) => name.startsWith(PREFIX) && name !== CACHE);
  await Promise.all(builds.slice(0, -1).map((name) => caches.delete(name)));
}

self.addEventListener('fetch', (event) => {
  const { request } = event;
  const { origin, pathname } = new URL(request.url);
  if (request.method !== 'GET' || origin !== self.location.origin) return;
  // Every address of the app is the same page.
  const path = request.mode === 'navigate' ? '/index.html' : pathname;
  event.respondWith(fromBuild(path).then((response) => response ?? fetch(request)));
});

async function fromBuild(path) {
  const cache = await caches.open(CACHE);
  return (await cache.match(path)) ?? caches.match(path);
}
