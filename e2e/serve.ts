/** Serves the built app to the browser tests. Playwright calls the default export once before all tests. */
import { existsSync, readFileSync, statSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import { extname, join, normalize } from 'node:path';
import { gzipSync } from 'node:zlib';
import { buildForTests } from '../scripts/tools.mjs';

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.png': 'image/png',
  '.ico': 'image/x-icon',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
};

const nginx = readFileSync(join(import.meta.dirname, '..', 'docs', 'nginx.conf'), 'utf8');
/** The headers that docs/nginx.conf adds to every answer. */
const HEADERS = new Map(
  [...nginx.matchAll(/add_header (\S+) "(.+)" always;/g)].map(([, name, value]) => [name!, value!]),
);
/** Paths of built files: their names change with their contents, so browsers may keep them. */
const BUILT = /^\/(_expo|assets)\//;

/**
 * Serves a browser build as docs/nginx.conf tells a web server to. `port` 0 takes a free one. Throws if there is no
 * build.
 */
export function serveFolder(dist: string, port = 0, compressed = false): Promise<Server> {
  if (!existsSync(join(dist, 'index.html'))) throw new Error('No browser build: run "npm run build" first.');
  const packed = new Map<string, Buffer>();
  const server = createServer((request, response) => {
    const path = normalize(decodeURIComponent(new URL(request.url ?? '/', 'http://x').pathname));
    const isFile = statSync(join(dist, path), { throwIfNoEntry: false })?.isFile();
    const file = isFile ? path : '/index.html';
    response.setHeaders(HEADERS);
    if (!isFile && BUILT.test(path)) return response.writeHead(404).end();
    response.setHeader(
      'Cache-Control',
      BUILT.test(path) ? 'public, max-age=31536000, immutable' : 'no-cache',
    );
    response.setHeader('Content-Type', TYPES[extname(file)] ?? 'application/octet-stream');
    if (!compressed) return response.end(readFileSync(join(dist, file)));
    if (!packed.has(file)) packed.set(file, gzipSync(readFileSync(join(dist, file))));
    response.setHeader('Content-Encoding', 'gzip');
    response.end(packed.get(file));
  });
  return new Promise(resolve => server.listen(port, '127.0.0.1', () => resolve(server)));
}

/**
 * Builds the app and serves it on port 8099. DIST=folder uses that build instead. E2E_PORT=8151 takes another port and
 * build folder, so that two test runs can go at once.
 */
export default async function serve(): Promise<() => void> {
  const server = await serveFolder(await buildForTests(), Number(process.env.E2E_PORT ?? 8099));
  return () => server.close();
}
