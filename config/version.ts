import manifest from '../package.json' with { type: 'json' };

/** The one place that names it is package.json. */
export const { version } = manifest;
const [year, month, step] = version.split('.').map(Number) as [number, number, number];

/** What servers and app stores compare: 23.12.1 is 231201. */
export const build = year * 10_000 + month * 100 + step;
/** An update reaches the installed apps that share its first two numbers: only the third may go up with it. */
export const runtime = `${year}.${month}`;

/** What the app reads of it: every bundler gets these beside the settings. */
export const versionSettings = { EXPO_PUBLIC_VERSION: version, EXPO_PUBLIC_BUILD: String(build) };
