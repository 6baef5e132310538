/** What can be found out about the phone apps without a phone; `npm run phone` says what is wrong with them. */
import { findKotlinFaults } from './phone/kotlin.ts';
import { findLinkedPackages, findVersionFaults } from './phone/packages.ts';
import { findProjectFaults } from './phone/projects.ts';

const linked = await findLinkedPackages();
const faults = [
  findVersionFaults(linked),
  ...(await Promise.all([findProjectFaults(linked), findKotlinFaults()])),
].flat();
for (const fault of faults) console.error(fault);
if (!faults.length) console.log('Nothing is wrong with the phone apps, as far as could be checked.');
process.exit(faults.length ? 1 : 0);
