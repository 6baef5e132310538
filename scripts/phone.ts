/**
 * `npm run phone` checks the phone apps without a phone: versions of native packages, the generated Android and iPhone
 * projects, and our Kotlin code. Prints what is wrong. (scripts/phone/screens.ts opens the apps' screens.)
 */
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
