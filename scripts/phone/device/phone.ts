/**
 * Simulates a phone: runs the app's bundle in Node, with replacements for everything native. After an update of React
 * Native or Expo more may be needed: the error names the missing module or function.
 */
import { readFileSync } from 'node:fs';
import { createEngine, type System } from './engine.ts';
import { createErrorLocator } from './errorLocator.ts';
import { createExpoModules } from './expo.ts';
import { createReactNativeModules, silentModule } from './modules.ts';
import { createViews } from './views.ts';

/** A small phone of each system, with the largest bars at top and bottom. */
const DEVICES = {
  android: { width: 360, height: 740, insets: { top: 32, right: 0, bottom: 48, left: 0 } },
  ios: { width: 375, height: 812, insets: { top: 50, right: 0, bottom: 34, left: 0 } },
};

/**
 * Loads the app's bundle. Call `openWindow` to start it. Errors of the app go to `report`, with their place in our
 * source.
 */
export function startPhone(system: System, bundle: string, report: (fault: string) => void) {
  const device = { system, ...DEVICES[system] };
  const explain = createErrorLocator(bundle);
  const onError = (error: any) => report(explain(error ?? {}));
  process.on('unhandledRejection', onError).on('uncaughtException', onError);
  const engine = createEngine(system);
  const native = createExpoModules(device);
  // Android's PDF view takes the address as a file name, without decoding it.
  const fileAt = (address: string) => (system === 'android' ? encodeURI(address) : address);
  const views = createViews(device, report, one => native.modules.FileSystem!.info(fileAt(one)).exists);
  const modules: Record<string, object> = {
    ...createReactNativeModules(device, onError),
    NativeDOMCxx: silentModule(views.dom),
  };
  /** Functions of the app that native code calls. */
  const callable: Record<string, () => any> = {};
  Object.assign(engine.scope, {
    RN$Bridgeless: true,
    RN$registerCallableModule: (name: string, get: () => any) => {
      callable[name] = get;
    },
    __turboModuleProxy: (name: string) => modules[name],
    nativeModuleProxy: {},
    __nativeComponentRegistry__hasComponent: () => true,
    nativeFabricUIManager: views.manager,
    // The console is silent: errors written to it are reported by `ExceptionsManager`.
    nativeLoggingHook() {},
    expo: native,
  });
  engine.run(readFileSync(bundle, 'utf8'), bundle);

  let surface = 0;
  return {
    ...device,
    app: engine.scope,
    run: engine.run,
    views,
    /** Opens the app's window: at the start, and after `closeWindow`. */
    openWindow(): void {
      surface += 10;
      callable.AppRegistry!().runApplication('main', { rootTag: surface + 1, initialProps: {} }, 1);
    },
    closeWindow: () => engine.scope.RN$stopSurface(surface + 1),
    /** Sends an event of the system to the app, such as 'hardwareBackPress'. */
    emit: (name: string, event: object) => callable.RCTDeviceEventEmitter!().emit(name, event),
  };
}
export type Phone = ReturnType<typeof startPhone>;
