/**
 * A small ERP server with an invented company: what `npm start` and the tests talk to.
 * `node demo-server/server.ts --port 4247`; only this machine can reach it unless `--host 0.0.0.0` is given.
 */
import { createServer, type ServerResponse } from 'node:http';
import { enableCompileCache } from 'node:module';
import type { AddressInfo } from 'node:net';
import { loadAreas } from './areas.ts';
import type { Reply } from './core.ts';
import { createErp } from './erp.ts';
import { readJson, writeJson } from './json.ts';
import { controlPage } from './serverSettings.ts';

// The app in a browser has another address, also for the GET with which a login begins.
const headers = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Headers': '*, content-type, accept',
  'Access-Control-Allow-Methods': 'GET, POST, OPTIONS',
  'Access-Control-Allow-Private-Network': 'true',
  'Access-Control-Max-Age': '600',
};

/** Starts the demo server and returns it when it can be called. Port 0 is any free port. */
export async function startServer({ port = 0, host = '127.0.0.1' } = {}) {
  await loadAreas();
  const erp = createErp();

  function send(response: ServerResponse, body: string, type = 'application/json', status = 200) {
    response.writeHead(status, { ...headers, 'Content-Type': `${type}; charset=utf-8` });
    response.end(body);
  }

  /** Answers a call of the app, after the fault that waits for it, if there is one. */
  async function answerRequest(text: string, response: ServerResponse) {
    const [method, given] = Object.entries<any>(readJson(text))[0] ?? ['', {}];
    const args = given ?? {};
    const fault = erp.faults.takeFor(method, args);
    const done = (reply: Reply) => {
      erp.logCall(method, args, reply.code);
      send(response, erp.serializeReply(reply));
    };
    switch (fault?.kind) {
      case 'silent':
        return erp.logCall(method, args, 'silent');
      case 'html':
        erp.logCall(method, args, 'html');
        return send(
          response,
          '<html><body><h1>Bad Gateway</h1></body></html>',
          'text/html',
          fault.status ?? 502,
        );
      case 'refused':
        return done({ code: 202, msg: '', errors: [fault.text ?? 'Kayıt reddedildi.'] });
      case 'failed':
        return done({ code: 501, msg: fault.text ?? 'İşlem yapılamadı.' });
      case 'empty':
        return done({ code: 200, result: [] });
      case 'lost':
        erp.removeLogin(args.session_id);
        break;
      case 'slow': {
        const { firstCompany } = erp;
        await (fault.until ?? new Promise(resolve => setTimeout(resolve, fault.ms ?? 3000)));
        // The data was reset meanwhile: a call of a page that a former test has left must not change the new company.
        if (erp.firstCompany !== firstCompany) return response.destroy();
      }
    }
    const reply = erp.answerCall(method, args);
    if (fault?.kind === 'closed') {
      erp.logCall(method, args, 'closed');
      return response.destroy();
    }
    if (fault?.kind !== 'cut') return done(reply);
    erp.logCall(method, args, 'cut');
    // A browser repeats a call by itself when its connection ends before the first byte of an answer.
    response.writeHead(200).write(' ', () => response.destroy());
  }

  const http = createServer((request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://demo');
    if (request.method === 'OPTIONS') return send(response, '');
    if (request.method === 'GET' && pathname === '/demo') {
      const calls = erp.calls(searchParams.get('method') ?? undefined);
      return send(response, writeJson({ faults: erp.faults.list(), calls, unknown: erp.unknownNames() }));
    }
    if (request.method !== 'POST') return send(response, controlPage(), 'text/html');
    const parts: Buffer[] = [];
    request.on('data', part => parts.push(part));
    request.on('end', () => {
      const text = Buffer.concat(parts).toString('utf8');
      try {
        if (pathname === '/demo') {
          erp.set(readJson(text));
          send(response, '{"code":200}');
        } else answerRequest(text, response).catch(error => send(response, String(error), 'text/plain', 500));
      } catch (error) {
        send(response, String(error), 'text/plain', 400);
      }
    });
  });

  await new Promise<void>((resolve, reject) => http.once('error', reject).listen(port, host, resolve));
  const address = http.address() as AddressInfo;
  return {
    port: address.port,
    url: `http://127.0.0.1:${address.port}`,
    /** What a user enters as member code to reach this server. */
    memberCode: `127.0.0.1:${address.port}`,
    answerCall: erp.answerCall,
    set: erp.set,
    calls: erp.calls,
    hold: erp.faults.hold,
    /** Returns the faults that still wait for a call. */
    faults: erp.faults.list,
    unknownNames: erp.unknownNames,
    close: () =>
      new Promise<void>(resolve => {
        http.closeAllConnections();
        http.close(() => resolve());
      }),
  };
}

if (/demo-server[\\/]server\.ts$/.test(process.argv[1] ?? '')) {
  enableCompileCache();
  const option = (name: string) => process.argv[process.argv.indexOf(`--${name}`) + 1 || process.argv.length];
  startServer({ port: Number(option('port') ?? 4247), host: option('host') }).then(
    ({ url }) => console.log(`Demo server: ${url}`),
    ({ message }) => {
      console.error(`${message}\nAnother port: npm run server -- --port 4248`);
      process.exitCode = 1;
    },
  );
}
