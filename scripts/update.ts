// `npm run update` builds a signed update for phones that have the app already. Copy build/updates to the web server of
// UPDATE_URL.
import { createHash, createPrivateKey, randomUUID, sign, X509Certificate } from 'node:crypto';
import { cpSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { readSettings } from '../config/settings.ts';
import { runtime, version } from '../config/version.ts';
import { output, root, run } from './tools.mjs';

const needed = ['UPDATE_URL', 'UPDATE_CERTIFICATE', 'UPDATE_KEY'];
const { UPDATE_URL, UPDATE_CERTIFICATE, UPDATE_KEY } = readSettings(root, needed);
const key = createPrivateKey(readFileSync(resolve(root, UPDATE_KEY!)));
if (!new X509Certificate(readFileSync(resolve(root, UPDATE_CERTIFICATE!))).checkPrivateKey(key))
  throw new Error('UPDATE_KEY is not the key of UPDATE_CERTIFICATE: no phone would take the update.');

const built = join(root, 'build', 'bundles');
const folder = join(root, 'build', 'updates');
for (const old of [built, folder]) rmSync(old, { recursive: true, force: true });
mkdirSync(folder, { recursive: true });
if (await run('expo', ['export', '--platform', 'android', '--platform', 'ios', '--output-dir', built]))
  process.exit(1);
const { fileMetadata } = JSON.parse(readFileSync(join(built, 'metadata.json'), 'utf8'));
const { stdout } = await output('expo', ['config', '--json', '--type', 'public']);

/**
 * Copies a file into the update and returns its entry in the manifest. Phones refuse the file if its hash is another
 * one.
 */
function addAsset(path: string, ext: string) {
  const content = readFileSync(join(built, path));
  const name = createHash('md5').update(content).digest('hex');
  cpSync(join(built, path), join(folder, name));
  return {
    key: name,
    hash: createHash('sha256').update(content).digest('base64url'),
    url: `${UPDATE_URL}/${name}`,
    fileExtension: `.${ext}`,
    contentType: ext === 'bundle' ? 'application/javascript' : 'application/octet-stream',
  };
}

for (const [platform, { bundle, assets }] of Object.entries<any>(fileMetadata)) {
  const manifest = JSON.stringify({
    id: randomUUID(),
    createdAt: new Date().toISOString(),
    runtimeVersion: runtime,
    launchAsset: addAsset(bundle, 'bundle'),
    assets: assets.map((one: { path: string; ext: string }) => addAsset(one.path, one.ext)),
    metadata: {},
    extra: { expoClient: JSON.parse(stdout) },
  });
  const signature = sign('sha256', Buffer.from(manifest), key).toString('base64');
  // The whole HTTP body that phones expect, so that any web server can send it as a file.
  const lines = [
    '--update',
    'Content-Disposition: form-data; name="manifest"',
    'Content-Type: application/json',
    `expo-signature: sig="${signature}", keyid="main"`,
    '',
    manifest,
    '--update--',
    '',
  ];
  writeFileSync(join(folder, `${platform}-${runtime}`), lines.join('\r\n'));
}
console.log(`build/updates brings ${version} to the phones that have ${runtime}.x`);
