/**
 * A JavaScript engine as phones have it. A new context of Node's engine knows the language and nothing of browsers or
 * Node; what phones' engine lacks of the language is taken away. Its list: Hermes' doc/Features.md and IntlAPIs.md, and
 * the notes of the release that node_modules/hermes-compiler names.
 */
import { execFile } from 'node:child_process';
import { devNull } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import vm from 'node:vm';
import { clock } from './clock.ts';

export type System = 'android' | 'ios';

const REMOVE_MISSING_FEATURES = `{
  const without = (object, ...names) => names.forEach(name => delete object[name]);
  without(globalThis, 'console', 'Atomics', 'SharedArrayBuffer', 'WebAssembly', 'Temporal', 'Float16Array');
  without(globalThis, 'SuppressedError', 'DisposableStack', 'AsyncDisposableStack');
  without(Array, 'fromAsync');
  without(Promise, 'try');
  without(RegExp, 'escape');
  without(Iterator, 'concat', 'zip', 'zipKeyed');
  without(Uint8Array, 'fromBase64', 'fromHex');
  without(Uint8Array.prototype, 'toBase64', 'toHex', 'setFromBase64', 'setFromHex');
  without(Map.prototype, 'getOrInsert', 'getOrInsertComputed');
  without(WeakMap.prototype, 'getOrInsert', 'getOrInsertComputed');
  without(ArrayBuffer.prototype, 'transfer', 'transferToFixedLength', 'resize', 'resizable', 'maxByteLength');
  const formats = ['Collator', 'NumberFormat', 'DateTimeFormat', 'getCanonicalLocales'];
  without(Intl, ...Object.getOwnPropertyNames(Intl).filter(name => !formats.includes(name)));
  without(Intl.DateTimeFormat.prototype, 'formatRange', 'formatRangeToParts');
  without(Intl.NumberFormat.prototype, 'formatRange', 'formatRangeToParts');
}`;

/** What the stand-ins throw comes from another context, and is an error all the same. */
const ERRORS = `{
  const isInstance = Function.prototype[Symbol.hasInstance];
  const isError = error => Object.prototype.toString.call(error) === '[object Error]';
  Object.defineProperty(Error, Symbol.hasInstance, {
    value(error) { return this === Error ? isError(error) : isInstance.call(this, error); },
  });
}`;

/** Phones get bytecode. What its compiler refuses, it says; the optimisation for a release takes too long here. */
export async function findCompilerError(bundle: string): Promise<string | undefined> {
  const folder = { linux: 'linux64-bin', darwin: 'osx-bin', win32: 'win64-bin' }[process.platform as string]!;
  const compiler = join(
    import.meta.dirname,
    '../../../node_modules/hermes-compiler/hermesc',
    folder,
    'hermesc',
  );
  const options = ['-w', '-O0', '-emit-binary', '-out', devNull, bundle];
  return promisify(execFile)(compiler, options).then(
    () => undefined,
    error => error.stderr.slice(0, 1000),
  );
}

export function createEngine(system: System) {
  const scope: any = vm.createContext(vm.constants.DONT_CONTEXTIFY);
  const run = (code: string, filename: string) => vm.runInContext(code, scope, { filename });
  run(REMOVE_MISSING_FEATURES, 'engine');
  run(ERRORS, 'engine');
  if (system === 'ios') delete scope.Intl.NumberFormat.prototype.formatToParts;
  // React Native counts its timers.
  const counted =
    (start: typeof setTimeout | typeof setInterval) =>
    (...args: Parameters<typeof setTimeout>) =>
      Number(start(...args));
  Object.assign(scope, {
    global: scope,
    HermesInternal: { hasPromise: () => true },
    TextEncoder,
    TextDecoder,
    atob,
    btoa,
    setTimeout: counted(setTimeout),
    setInterval: counted(setInterval),
    clearTimeout,
    clearInterval,
    requestAnimationFrame: (draw: (now: number) => void) =>
      Number(setTimeout(() => draw(performance.now()), 16)),
    cancelAnimationFrame: clearTimeout,
    nativePerformanceNow: clock.now,
  });
  return { scope, run };
}
