// `npm run types`: checks the types of the whole project, then of src alone with what the oldest browsers know, and
// runs record-rule.ts. All three at the same time.
import { run } from './tools.mjs';

const codes = await Promise.all([
  run('tsc', ['--noEmit']),
  run('tsc', ['--noEmit', '-p', 'src']),
  run('node', ['scripts/record-rule.ts']),
]);
process.exit(codes.some(Boolean) ? 1 : 0);
