/**
 * Replaces React Native's native modules. One that isn't here is missing for the app, too, which reports it as an
 * error.
 */
import { clock } from './clock.ts';
import type { System } from './engine.ts';

export type Module = Record<string, any>;

/** Returns a module with these members, whose other methods do nothing. */
export const silentModule = (members: Module = { getConstants: () => ({}) }): Module =>
  new Proxy(members, {
    // 'then' must stay undefined: otherwise `await` would take the module for a promise and wait
    // forever for a function that does nothing. Symbols are looked up plainly, too, as the
    // language itself asks for them. Members given by the caller replace the default, so
    // `getConstants` returns undefined unless they include it.
    get: (target, name) =>
      name in target || typeof name === 'symbol' || name === 'then'
        ? target[name as string]
        : () => undefined,
  });

export interface Device {
  system: System;
  width: number;
  height: number;
  insets: { top: number; right: number; bottom: number; left: number };
}

export function createReactNativeModules(
  { system, width, height, insets }: Device,
  onError: (error: object) => void,
) {
  const frame = { x: 0, y: 0, width, height };
  // At 160 dpi and scale 1, one pixel is one unit of layout, so the same numbers serve as
  // Android's physical pixels and as iOS's points.
  const screen = { width, height, scale: 1, fontScale: 1, densityDpi: 160 };
  // Has no other methods, so calling one fails; wrapped in `silentModule`, it does nothing
  // instead.
  const constants = (values: object) => ({ getConstants: () => values });
  const modules: Record<string, Module> = {
    DeviceInfo: constants({
      Dimensions:
        system === 'android'
          ? { windowPhysicalPixels: screen, screenPhysicalPixels: screen }
          : { window: screen, screen },
      isEdgeToEdge: true,
    }),
    PlatformConstants: constants({
      isTesting: false,
      reactNativeVersion: { major: 0, minor: 88, patch: 2 },
      ...(system === 'android'
        ? { Version: 35, Release: '15', uiMode: 'normal' }
        : { osVersion: '18.0', interfaceIdiom: 'phone' }),
    }),
    RNCSafeAreaContext: constants({ initialWindowMetrics: { insets, frame } }),
    ExceptionsManager: silentModule({ reportException: onError }),
    NativePerformanceCxx: silentModule({ now: clock.now }),
    NativeMicrotasksCxx: { queueMicrotask },
    NativeReactNativeFeatureFlagsCxx: silentModule(),
    SourceCode: constants({ scriptURL: 'file:///bundle.js' }),
    AppState: silentModule(constants({ initialAppState: 'active' })),
    StatusBarManager: silentModule(constants({ HEIGHT: insets.top })),
    [system === 'android' ? 'NativeAnimatedModule' : 'NativeAnimatedTurboModule']: silentModule({
      // Ends each animation at once and as finished, but by a timer, so that `end` runs only after
      // the caller has returned.
      startAnimatingNode: (_id: number, _node: number, _config: object, end: (result: object) => void) =>
        void setTimeout(end, 0, { finished: true }),
    }),
    RNCAsyncStorage: createStorage(),
    I18nManager: silentModule(constants({ isRTL: false, doLeftAndRightSwapInRTL: true })),
  };
  // Later entries win: a module defined above replaces a silent one of the same name.
  return { ...Object.fromEntries(SILENT_MODULES.map(name => [name, silentModule()])), ...modules };
}

/** Modules that need no answers. */
const SILENT_MODULES =
  `AccessibilityInfo AccessibilityManager Appearance Clipboard DeviceEventManager ImageLoader KeyboardObserver
  LinkingManager Networking NativeIdleCallbacksCxx RNSModule Vibration UIManager RNCWebViewModule
  RNMapsAirModule RNSVGRenderableModule RNSVGSvgViewModule`.split(/\s+/);

/**
 * Keeps texts in memory for one phone: they survive `closeWindow` and `openWindow`, but a new
 * `startPhone` begins empty.
 */
function createStorage(): Module {
  const stored = new Map<string, string>();
  type Done = (errors?: null, result?: unknown) => void;
  return {
    // A key that isn't stored gives null, not a gap: if only 'a' holds '1', asking for 'a' and 'b'
    // gives [['a', '1'], ['b', null]].
    multiGet: (keys: string[], done: Done) =>
      done(
        null,
        keys.map(key => [key, stored.get(key) ?? null]),
      ),
    multiSet(pairs: [string, string][], done: Done) {
      for (const [key, text] of pairs) stored.set(key, text);
      done();
    },
    multiRemove(keys: string[], done: Done) {
      for (const key of keys) stored.delete(key);
      done();
    },
    getAllKeys: (done: Done) => done(null, [...stored.keys()]),
  };
}
