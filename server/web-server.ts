/**
 * Serves the built web app. Unknown paths return the page itself, which finds its screen from the URL. Only
 * files that existed at startup are served, so no path can leave the folder.
 */
import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants, gzip } from 'node:zlib';
import { settings } from '../src/settings.ts';

interface WebFile {
  content: Buffer;
  type: string;
  /** The bundler puts a hash of the content into the file name. */
  isHashed: boolean;
  etag: string;
  isCompressible: boolean;
  /** Compressed at build time, or on the first request. */
  compressed: Partial<Record<'br' | 'gzip', Promise<Buffer>>>;
}

const CONTENT_TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.webmanifest': 'application/manifest+json',
  '.svg': 'image/svg+xml',
  '.wasm': 'application/wasm',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.ttf': 'font/ttf',
  '.otf': 'font/otf',
  '.woff2': 'font/woff2',
  '.mp3': 'audio/mpeg',
  '.txt': 'text/plain; charset=utf-8',
};
/** Where the bundler puts scripts and images. */
const BUNDLED = /^\/(_expo|assets)\//;
const COMPRESSIBLE = /\.(html|js|css|json|webmanifest|svg|wasm|ttf|otf|txt)$/;

export async function serveWebApp({
  folder,
  port,
  apiUrl,
}: {
  folder: string;
  port: number;
  apiUrl: string;
}) {
  const files = readFiles(folder);
  const page = files.get('/index.html');
  if (!page) throw new Error(`${folder} does not contain index.html`);
  const policy = createContentPolicy(apiUrl);

  const server = createServer(async (request, response) => {
    const file = findFile(files, request);
    const isPage = !file || file === page;
    // A request for a missing script must not return the page.
    if (!file && BUNDLED.test(getPath(request))) return response.writeHead(404).end();
    response.setHeader('X-Content-Type-Options', 'nosniff');
    response.setHeader('Referrer-Policy', 'no-referrer');
    response.setHeader('Cross-Origin-Opener-Policy', 'same-origin');
    if (isPage) response.setHeader('Content-Security-Policy', policy);
    await send(file ?? page, request, response);
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, '127.0.0.1', resolve);
  });
  return {
    url: `http://localhost:${(server.address() as AddressInfo).port}`,
    async close() {
      server.closeAllConnections();
      await promisify(server.close.bind(server))();
    },
  };
}

function readFiles(folder: string) {
  const files = new Map<string, WebFile>();
  if (!existsSync(folder)) return files;
  for (const entry of readdirSync(folder, { recursive: true, withFileTypes: true })) {
    if (!entry.isFile() || entry.name.startsWith('.')) continue;
    const filePath = path.join(entry.parentPath, entry.name);
    const content = readFileSync(filePath);
    files.set(`/${path.relative(folder, filePath).split(path.sep).join('/')}`, {
      content,
      type: CONTENT_TYPES[path.extname(entry.name)] ?? 'application/octet-stream',
      isHashed: /[.-][0-9a-f]{20,}\./.test(entry.name),
      etag: `"${createHash('sha256').update(content).digest('base64url').slice(0, 22)}"`,
      isCompressible: content.length > 1000 && COMPRESSIBLE.test(entry.name),
      compressed: {},
    });
  }
  for (const [name, { content }] of files) {
    const file = name.endsWith('.br') && files.get(name.slice(0, -'.br'.length));
    if (!file) continue;
    file.compressed.br = Promise.resolve(content);
    files.delete(name);
  }
  return files;
}

function getPath(request: IncomingMessage) {
  return (request.url ?? '/').split('?', 1)[0] ?? '/';
}

function findFile(files: Map<string, WebFile>, request: IncomingMessage) {
  try {
    return files.get(decodeURIComponent(getPath(request)));
  } catch {
    return undefined;
  }
}

async function send(file: WebFile, request: IncomingMessage, response: ServerResponse) {
  if (request.method !== 'GET' && request.method !== 'HEAD') return response.writeHead(405).end();
  response.setHeader('Content-Type', file.type);
  response.setHeader('Cache-Control', file.isHashed ? 'public, max-age=31536000, immutable' : 'no-cache');
  response.setHeader('ETag', file.etag);
  if (request.headers['if-none-match'] === file.etag) return response.writeHead(304).end();
  let { content } = file;
  if (file.isCompressible) {
    const accepted = request.headers['accept-encoding'] ?? '';
    const encoding = (['br', 'gzip'] as const).find((name) => accepted.includes(name));
    response.setHeader('Vary', 'Accept-Encoding');
    if (encoding) {
      file.compressed[encoding] ??= compress(content, encoding);
      content = await file.compressed[encoding];
      response.setHeader('Content-Encoding', encoding);
    }
  }
  response.setHeader('Content-Length', content.length);
  response.end(request.method === 'HEAD' ? undefined : content);
}

function compress(content: Buffer, encoding: 'br' | 'gzip'): Promise<Buffer> {
  if (encoding === 'gzip') return promisify(gzip)(content);
  return promisify(brotliCompress)(content, { params: { [constants.BROTLI_PARAM_QUALITY]: 5 } });
}

/**
 * The page may connect only to the API and the animated emoji service. It declares its allowed scripts itself
 * (scripts/build-web.mjs).
 */
function createContentPolicy(apiUrl: string) {
  const websocketUrl = apiUrl.replace(/^http/, 'ws');
  return [
    `connect-src 'self' blob: data: ${apiUrl} ${websocketUrl} ${new URL(settings.emojiAnimationSite).origin}`,
    `img-src 'self' blob: data: https: ${apiUrl}`,
    `media-src 'self' blob: data: ${apiUrl}`,
    "style-src 'self' 'unsafe-inline'",
    "font-src 'self' data:",
    // Mini apps of the local server have separate origins. Phone and mail links must be allowed as well: the
    // browser replaces a mini app with an error page when it blocks one.
    `frame-src https: tel: sms: mailto: ${apiUrl} http://localhost:*`,
    // Prevents clickjacking: inside another site, the signed-in app would get clicks not meant for it.
    "frame-ancestors 'none'",
    "form-action 'self'",
  ].join('; ');
}
