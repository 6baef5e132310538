// `npm run types`: checks the types of the whole project, then of src alone with what the oldest browsers know. Runs
// record-rule.ts at the same time.
import { run } from './tools.mjs';

const checkTypes = async () =>
  (await run('tsc', ['--noEmit'])) || (await run('tsc', ['--noEmit', '-p', 'src']));
const codes = await Promise.all([checkTypes(), run('node', ['scripts/record-rule.ts'])]);
process.exit(codes.some(Boolean) ? 1 : 0);
