/** Plays the same errands in the working tree and in an older revision, and prints what differs. See README.md. */
import { execFileSync, spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  copyFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { availableParallelism, tmpdir } from 'node:os';
import { join } from 'node:path';
import { parseArgs } from 'node:util';
import { differences, type Note } from './differences.ts';

const checkout = process.cwd();
// Each run in this checkout uses the same folder: jest finds by their paths the files that it has compiled before.
const folder = join(tmpdir(), `errands-${createHash('sha1').update(checkout).digest('hex').slice(0, 8)}`);
const trees = { before: join(folder, 'before'), now: join(folder, 'now') };
/** How many processes play each of the two trees. */
const PARTS = Math.max(1, Math.floor(availableParallelism() / 2));

const print = (text: string) => process.stderr.write(`${text}\n`);
function stop(text: string): never {
  print(text);
  process.exit(1);
}
process.on('uncaughtException', error => stop(error.message));
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => stop('Stopped'));

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { only: { type: 'string' }, company: { type: 'string' }, older: { type: 'string' } },
});

const git = (...args: string[]) => execFileSync('git', args, { maxBuffer: 2 ** 30, stdio: 'pipe' });
/** Returns the newest tag, or the first revision that has errands as long as there is no tag. */
function findLastRelease(): string {
  try {
    return String(git('describe', '--tags', '--abbrev=0')).trim();
  } catch {
    const added = String(git('log', '--diff-filter=A', '--format=%h', '--', 'scripts/errands/play.ts'));
    return added.trim().split('\n').at(-1) || stop('No revision has errands yet');
  }
}
const revision = positionals[0] ?? findLastRelease();

/** Stops if another comparison of this checkout is running: both would write the same files. */
function lockFolder(): void {
  const lock = join(folder, 'pid');
  const isRunning = () => {
    try {
      return process.kill(Number(readFileSync(lock, 'utf8')), 0);
    } catch {
      return false;
    }
  };
  if (isRunning()) stop(`This checkout is being compared already, says ${lock}`);
  mkdirSync(folder, { recursive: true });
  writeFileSync(lock, String(process.pid));
  process.on('exit', () => rmSync(lock));
}

/** Copies both trees into the folder, each with its errands where jest finds them. */
function prepareTrees(): void {
  const archive = git('archive', revision);
  for (const tree of Object.values(trees)) {
    rmSync(tree, { recursive: true, force: true });
    for (const part of ['played', 'src/errands']) mkdirSync(join(tree, part), { recursive: true });
  }
  execFileSync('tar', ['-x', '-C', trees.before], { input: archive });
  for (const file of String(git('ls-files', '-co', '--exclude-standard', '-z')).split('\0'))
    if (file && existsSync(file)) cpSync(file, join(trees.now, file));

  const locks = Object.values(trees).map(tree => readFileSync(join(tree, 'package-lock.json'), 'utf8'));
  const areAlike = locks[0] === locks[1];
  for (const tree of areAlike ? Object.values(trees) : [trees.now])
    symlinkSync(join(checkout, 'node_modules'), join(tree, 'node_modules'));
  if (!areAlike) {
    print(`${revision} has other dependencies, which are being installed`);
    execFileSync('npm', ['ci', '--no-audit', '--no-fund'], { cwd: trees.before, stdio: ['ignore', 2, 2] });
  }

  for (const tree of Object.values(trees)) {
    const errands = join(tree, 'src', 'errands');
    const source = (tree === trees.before && values.older) || join(tree, 'scripts', 'errands');
    if (!existsSync(source))
      stop(`${revision} has no errands. Name a folder with some for it: --older FOLDER`);
    for (const file of readdirSync(source)) copyFileSync(join(source, file), join(errands, file));
    for (let part = 0; part < PARTS; part++)
      writeFileSync(join(errands, `${part}.test.ts`), `require('./play').playPart(${part}, ${PARTS});`);
  }
}

/** Plays all errands in one tree. Returns for each errand what the app did. */
async function play(tree: string, name: string): Promise<Map<string, Note[]>> {
  const jest = ['node_modules/.bin/jest', 'src/errands', '--silent', '--bail'];
  const playing = spawn(
    'node_modules/.bin/node',
    [...jest, `--maxWorkers=${PARTS}`, `--cacheDirectory=${join(folder, 'cache')}`],
    // Its processes end with this one, as a group.
    {
      cwd: tree,
      env: { ...process.env, ONLY: values.only, COMPANY: values.company },
      stdio: ['ignore', 'ignore', 'pipe'],
      detached: true,
    },
  );
  const end = () => process.kill(-playing.pid!);
  process.on('exit', end);
  let output = '';
  playing.stderr.on('data', text => {
    output += text;
  });
  const code = await new Promise(resolve => playing.on('close', resolve));
  process.off('exit', end);
  if (code) {
    print(output.split(/^(?=FAIL)/m)[1] ?? output);
    const hint = "It works with the working tree's demo company, which may no longer suit it.";
    stop(`${name} can't be played. ${tree === trees.before ? hint : ''}`);
  }
  const played = readdirSync(join(tree, 'played')).sort((a, b) => Number(a) - Number(b));
  return new Map(played.map(file => JSON.parse(readFileSync(join(tree, 'played', file), 'utf8'))));
}

function printProgress(): void {
  const all = join(trees.now, 'errands');
  if (existsSync(all))
    print(`${readdirSync(join(trees.now, 'played')).length} of ${readFileSync(all)} errands`);
}

/** Joins names that differ in one part: "dated yesterday: fatura 1; fatura 3 (december; january)". */
function shorten(names: string[]): string {
  let rows = names.map(name => /^(.*): (.*) \((.*)\)$/.exec(name)!.slice(1));
  for (const column of [2, 1, 0]) {
    const alike = Map.groupBy(rows, row => row.toSpliced(column, 1).join());
    rows = [...alike.values()].map(all => all[0]!.with(column, all.map(row => row[column]).join('; ')));
  }
  return rows.map(([what, subject, clock]) => `${what}: ${subject} (${clock})`).join('\n');
}

lockFolder();
print(`Comparing the working tree with ${revision}`);
prepareTrees();
const timer = setInterval(printProgress, 30_000);
const [before, now] = await Promise.all([play(trees.before, revision), play(trees.now, 'The working tree')]);
clearInterval(timer);

const found = new Map<string, { example: string; names: string[] }>();
const names = new Set([...now.keys(), ...before.keys()]);
for (const name of names) {
  const [old, fresh] = [before.get(name), now.get(name)];
  const all =
    old && fresh
      ? differences(old, fresh)
      : new Map([[`only in ${old ? revision : 'the working tree'}`, '']]);
  for (const [difference, example] of all)
    found.getOrInsert(difference, { example, names: [] }).names.push(name);
}
// What differs in the very same errands has mostly one cause. What is stored matters most.
const groups = [...Map.groupBy(found, ([, { names }]) => names.join('\n'))];
const isStored = ([, all]: (typeof groups)[number]) =>
  all.some(([difference]) => /(stores|changes|removes) /.test(difference));
for (const [names, all] of [...groups.filter(isStored), ...groups.filter(one => !isStored(one))]) {
  console.log(shorten(names.split('\n')));
  for (const [difference, { example }] of all)
    console.log(`    ${difference}${example && `, such as ${example}`}`);
  console.log();
}
const differing = new Set([...found.values()].flatMap(({ names }) => names)).size;
console.log(`${names.size} errands, ${differing} of them differ from ${revision}, in ${groups.length} ways.`);
if (differing) console.log('A difference is no error, but each wants a reason.');
