const { createHash } = require('node:crypto');
const { mkdirSync, writeFileSync } = require('node:fs');
const { isAbsolute, join, relative, sep } = require('node:path');
const { getDefaultConfig } = require('expo/metro-config');

const { versionSettings } = require('./config/version.ts');

Object.assign(process.env, versionSettings);

const config = getDefaultConfig(__dirname);
// The browser's reader of barcodes.
config.resolver.assetExts.push('wasm');
// A module runs when it is first used: before the login that is a third of them.
config.transformer.getTransformOptions = async () => ({
  transform: { experimentalImportSupport: true, inlineRequires: true },
});
// Counted up, a new module would renumber all others, and every file of the browser build would get a new name.
config.serializer.createModuleIdFactory = () => {
  const ids = new Map();
  const taken = new Set();
  return path => {
    let id = ids.get(path);
    if (id === undefined) {
      const name = relative(__dirname, String(path)).replaceAll(sep, '/');
      id = createHash('sha256').update(name).digest().readUIntBE(0, 3);
      while (taken.has(id)) id++;
      taken.add(id);
      ids.set(path, id);
    }
    return id;
  };
};
// scripts/licenses.ts writes the licences of what a bundle carries.
const packages = new Set();
config.serializer.processModuleFilter = ({ path }) => {
  const [folder] = /.*[/\\]node_modules[/\\](@[^/\\]+[/\\])?[^/\\]+/.exec(path) ?? [];
  if (folder && isAbsolute(folder)) packages.add(folder);
  return true;
};
process.on('exit', () => {
  if (!packages.size) return;
  mkdirSync(join(__dirname, 'build'), { recursive: true });
  writeFileSync(join(__dirname, 'build', 'packages.json'), JSON.stringify([...packages].sort()));
});
module.exports = config;
