// `npm start`: installs what is missing, starts the demo server and the app, and prints their address and a login.
import { connect } from 'node:net';
import { install, start, testTools } from './tools.mjs';

/** Returns the first free port, beginning with this one. */
async function findFreePort(port) {
  const taken = await new Promise(resolve => {
    const socket = connect(port, 'localhost', () => resolve(true));
    socket.on('error', () => resolve(false)).on('connect', () => socket.destroy());
  });
  return taken ? findFreePort(port + 1) : port;
}

await install();
const APP = await findFreePort(Number(process.env.PORT ?? 8081));
const SERVER = await findFreePort(Number(process.env.SERVER_PORT ?? 4247));

const children = [
  start('node', ['demo-server/server.ts', '--port', String(SERVER)], {
    stdio: ['ignore', 'ignore', 'inherit'],
  }),
  start('expo', ['start', '--port', String(APP)], {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: {
      EXPO_PUBLIC_DEMO_MEMBER: `127.0.0.1:${SERVER}`,
      EXPO_PUBLIC_DEMO_USER: 'demo',
      EXPO_PUBLIC_DEMO_PASSWORD: 'demo',
      ...testTools,
    },
  }),
];
const stop = () => {
  for (const child of children) child.kill();
  process.exit();
};
process.on('SIGINT', stop);
process.on('SIGTERM', stop);
for (const child of children) child.on('exit', stop);

/** Waits until the app is served, and loads its bundle once, so that the browser gets it quickly. */
async function waitUntilServed(url) {
  for (;;) {
    try {
      const page = await (await fetch(url)).text();
      const script = /src="([^"]+\.bundle[^"]*)"/.exec(page)?.[1];
      if (script) await (await fetch(new URL(script.replaceAll('&amp;', '&'), url))).arrayBuffer();
      return;
    } catch {
      await new Promise(resolve => setTimeout(resolve, 500));
    }
  }
}

console.log('Starting …');
await waitUntilServed(`http://localhost:${APP}`);
console.log(`Open http://localhost:${APP}   Üye Kodu 127.0.0.1:${SERVER}   Kullanıcı Adı demo   Parola demo`);
