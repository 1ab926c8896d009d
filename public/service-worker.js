/*
 * Makes the installed app start instantly and offline. Each build has its own cache with all its files; large
 * files are added when they are first used. A new version is downloaded while the current page stays in use,
 * and shown at the next start. Until then, the page keeps its own files.
 */
importScripts('/built-files.js'); // self.BUILD = { version, files, fetchedWhenUsed }

const PREFIX = 'kestrup-';
const CACHE = PREFIX + self.BUILD.version;

self.addEventListener('install', (event) => {
  event.waitUntil(fetchBuild().then(() => self.skipWaiting()));
});

async function fetchBuild() {
  const cache = await caches.open(CACHE);
  const { files, fetchedWhenUsed } = self.BUILD;
  const usedBefore = await Promise.all(fetchedWhenUsed.map((path) => caches.match(path)));
  // One iterator for all loops below: each takes the next path that no other has taken.
  const paths = [...files, ...fetchedWhenUsed.filter((_, index) => usedBefore[index])].values();
  const fetchRemaining = async () => {
    for (const path of paths) {
      // A file with a hash of its content in its name may be cached already, and is then unchanged.
      const hasHash = /\.[0-9a-f]{20,}\.|-[0-9a-f]{20,}\./.test(path);
      const cached = hasHash && (await caches.match(path));
      const response = cached || (await fetch(path, { cache: 'no-cache' }));
      if (!response.ok) throw new Error(`${path}: ${response.status}`);
      await cache.put(path, response);
    }
  };
  // All files at once would leave the open page only a fraction of a slow connection. One at a time, each
  // would wait for the previous response, and a release from a distant server would take longer than
  // `reloadLatestVersion` waits for it.
  await Promise.all([fetchRemaining(), fetchRemaining(), fetchRemaining(), fetchRemaining()]);
}

self.addEventListener('activate', (event) => {
  event.waitUntil(deleteOldBuilds().then(() => self.clients.claim()));
});

/** Keeps the previous build for pages that are still open. */
async function deleteOldBuilds() {
  const builds = (await caches.keys()).filter((name) => name.startsWith(PREFIX) && name !== CACHE);
  await Promise.all(builds.slice(0, -1).map((name) => caches.delete(name)));
}

self.addEventListener('fetch', (event) => {
  const { request } = event;
  const { origin, pathname } = new URL(request.url);
  if (request.method !== 'GET' || origin !== self.location.origin) return;
  if (pathname.startsWith('/m/')) return event.respondWith(streamFromPage(event));
  if (pathname === '/licenses.txt') return; // only meant for people, not for the app
  // All URLs of the app are served by the same page.
  const path = request.mode === 'navigate' ? '/index.html' : pathname;
  event.respondWith(findCached(path).then((response) => response ?? fetchAndCache(request, path)));
});

async function fetchAndCache(request, path) {
  const response = await fetch(request);
  if (response.ok && self.BUILD.fetchedWhenUsed.includes(path)) {
    const cache = await caches.open(CACHE);
    await cache.put(path, response.clone()).catch(() => {}); // if storage is full, it is downloaded again next time
  }
  return response;
}

/** Prefers this build's file to one of the previous build. */
async function findCached(path) {
  const cache = await caches.open(CACHE);
  return (await cache.match(path)) ?? caches.match(path);
}

/**
 * Streams encrypted audio and video before they are stored on the device: the page that plays them downloads
 * and decrypts them piece by piece, as fast as the player consumes them.
 */
async function streamFromPage({ request, clientId }) {
  const page = await self.clients.get(clientId);
  // Only for media players: the sender chose the file type, and the file must never open as a page.
  if (!page || !/^(audio|video)$/.test(request.destination)) return new Response(null, { status: 404 });
  const { port1: port, port2 } = new MessageChannel();
  const head = new Promise((resolve) => {
    port.onmessage = ({ data }) => resolve(data);
  });
  page.postMessage({ play: new URL(request.url).pathname, range: request.headers.get('range') }, [port2]);
  const { status, headers } = await head;
  const body = {
    start(stream) {
      port.onmessage = ({ data }) => (data ? stream.enqueue(data) : stream.close());
    },
    pull: () => port.postMessage('more'),
    cancel() {
      port.onmessage = null;
      port.postMessage('closed');
    },
  };
  return new Response(new ReadableStream(body, { highWaterMark: 0 }), { status, headers });
}

self.addEventListener('notificationclick', (event) => {
  event.notification.close();
  event.waitUntil(openNotification(event.notification));
});

async function openNotification({ tag: id, data }) {
  const [page] = await self.clients.matchAll({ type: 'window', includeUncontrolled: true }); // most recently used window
  if (!page) {
    const chat = data?.conversationId;
    return self.clients.openWindow(chat ? `/chats/${encodeURIComponent(chat)}` : '/');
  }
  page.postMessage({ pressed: { id, data } });
  await page.focus();
}
