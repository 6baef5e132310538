/** What can be found out about the phone apps without a phone; `npm run phone` says what is wrong with them. */
import { kotlinFaults } from './phone/kotlin.ts';
import { linkedPackages, versionFaults } from './phone/packages.ts';
import { projectFaults } from './phone/projects.ts';

const linked = await linkedPackages();
const faults = [
  versionFaults(linked),
  ...(await Promise.all([projectFaults(linked), kotlinFaults()])),
].flat();
for (const fault of faults) console.error(fault);
if (!faults.length) console.log('Nothing is wrong with the phone apps, as far as could be checked.');
process.exit(faults.length ? 1 : 0);
