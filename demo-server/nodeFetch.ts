import { request } from 'node:http';

type Options = { method?: string; headers?: Record<string, string>; body?: string; signal?: AbortSignal };

/**
 * A `fetch` that really sends. Tests that talk to the demo server over HTTP use it, because jest-expo replaces `fetch`
 * by a dummy.
 */
export const nodeFetch = ((url: string, { method = 'GET', headers, body, signal }: Options = {}) =>
  new Promise((resolve, reject) => {
    const sent = request(url, { method, headers, signal }, response => {
      const parts: Buffer[] = [];
      response.on('data', part => parts.push(part));
      response.on('error', reject);
      response.on('end', () => {
        const text = Buffer.concat(parts).toString('utf8');
        const status = response.statusCode ?? 0;
        const get = (name: string) => response.headers[name.toLowerCase()] ?? null;
        resolve({
          status,
          ok: status < 300,
          headers: { get },
          text: async () => text,
          json: async () => JSON.parse(text),
        });
      });
    });
    sent.on('error', reject);
    sent.end(body);
  })) as unknown as typeof fetch;
