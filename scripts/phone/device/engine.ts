/**
 * Runs JavaScript as Hermes does, the engine of the phone apps. A new context of Node's engine has only the language
 * itself, and here loses what Hermes lacks of it. For the list see Hermes' doc/Features.md and IntlAPIs.md, and the
 * release notes of the version in node_modules/hermes-compiler.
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

/**
 * Makes `instanceof Error` also true for errors that the replacements of native code throw: they come from Node's own
 * context.
 */
const ERRORS = `{
  const isInstance = Function.prototype[Symbol.hasInstance];
  const isError = error => Object.prototype.toString.call(error) === '[object Error]';
  Object.defineProperty(Error, Symbol.hasInstance, {
    value(error) { return this === Error ? isError(error) : isInstance.call(this, error); },
  });
}`;

/**
 * Compiles the bundle to bytecode, as a release does, but without its slow optimisation. Returns the compiler's error.
 * Undefined if there is none.
 */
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

/** Returns a new engine: its global object, and a function that runs code in it. */
export function createEngine(system: System) {
  const scope: any = vm.createContext(vm.constants.DONT_CONTEXTIFY);
  const run = (code: string, filename: string) => vm.runInContext(code, scope, { filename });
  run(REMOVE_MISSING_FEATURES, 'engine');
  run(ERRORS, 'engine');
  if (system === 'ios') delete scope.Intl.NumberFormat.prototype.formatToParts;
  // React Native needs numbers for its timers, not Node's objects.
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
