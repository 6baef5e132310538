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

/** Those that the project's configuration for a host sends with everything. */
const nginx = readFileSync(join(import.meta.dirname, '..', 'docs', 'nginx.conf'), 'utf8');
const HEADERS = new Map(
  [...nginx.matchAll(/add_header (\S+) "(.+)" always;/g)].map(([, name, value]) => [name!, value!]),
);
const BUILT = /^\/(_expo|assets)\//;

/** Serves a browser build by the rules of docs/nginx.conf. */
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

/** Builds the app and serves it. DIST names a build to use instead, E2E_PORT another place for it, for runs side by side. */
export default async function serve(): Promise<() => void> {
  const dist = process.env.DIST ?? (await buildForTests());
  const server = await serveFolder(dist, Number(process.env.E2E_PORT ?? 8099));
  return () => server.close();
}
