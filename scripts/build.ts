// `npm run build` builds the browser app into dist.
import { readSettings } from '../config/settings.ts';
import { root, run } from './tools.mjs';

const env = readSettings(root, []);
const failed =
  (await run('expo', ['export', '--platform', 'web', '--output-dir', 'dist'], { env })) ||
  (await run('node', ['scripts/licenses.ts', 'dist'], { env }));
process.exit(failed);
