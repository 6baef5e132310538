/**
 * `node scripts/phone/screens.ts android build/apps` runs the exported Android (or ios) bundle without a phone, opens
 * every screen on the demo company, and prints what is wrong. device/ simulates what is native. `npm test` builds the
 * bundles and runs this.
 */
import './alias.ts';
import { globSync } from 'node:fs';
import { join } from 'node:path';
import { findCompilerError, type System } from './device/engine.ts';
import { PhoneScreenChecker } from './screenChecker.ts';

const [system, folder] = process.argv.slice(2) as [System, string];
const [bundle] = globSync(join(folder, '_expo', 'static', 'js', system, '*.js'));
if (!bundle)
  throw new Error(
    `no bundle for ${system} in ${folder}: EXPO_PUBLIC_TEST_TOOLS=1 expo export --no-bytecode --source-maps makes one`,
  );

const compiled = findCompilerError(bundle);
const checker = await PhoneScreenChecker.start(system, bundle);
const opened = await checker.checkAllScreens();
checker.report('the bundle', await compiled);
for (const [where, faults] of Object.entries(checker.faults))
  for (const fault of new Set(faults)) console.log(`${system}, ${where}: ${fault}`);
console.log(`${system}: ${opened} screens opened, ${Object.keys(checker.faults).length} with faults`);
process.exit(Object.keys(checker.faults).length ? 1 : 0);
