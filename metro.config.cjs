const { getDefaultConfig } = require('expo/metro-config');

const config = getDefaultConfig(__dirname);
// The browser's reader of barcodes.
config.resolver.assetExts.push('wasm');
module.exports = config;
