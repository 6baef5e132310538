// Checks all types: the project, the app for the oldest browsers, and what the compiler lets pass. Side by side.
import { run } from './tools.mjs';

const codes = await Promise.all([
  run('tsc', ['--noEmit']),
  run('tsc', ['--noEmit', '-p', 'src']),
  run('node', ['scripts/record-rule.ts']),
]);
process.exit(codes.some(Boolean) ? 1 : 0);
