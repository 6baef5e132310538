/**
 * A phone without a phone: the app's own bundle runs on stand-ins for everything native. A newer React Native or Expo may ask
 * for more than these answer: the error names the module or function that is missing.
 */
import { readFileSync } from 'node:fs';
import { createEngine, type System } from './engine.ts';
import { createErrorLocator } from './errorLocator.ts';
import { createExpoModules } from './expo.ts';
import { createReactNativeModules, silentModule } from './modules.ts';
import { createViews } from './views.ts';

/** A small one, with the widest bars that systems draw. */
const DEVICES = {
  android: { width: 360, height: 740, insets: { top: 32, right: 0, bottom: 48, left: 0 } },
  ios: { width: 375, height: 812, insets: { top: 50, right: 0, bottom: 34, left: 0 } },
};

export function startPhone(system: System, bundle: string, report: (fault: string) => void) {
  const device = { system, ...DEVICES[system] };
  const explain = createErrorLocator(bundle);
  const onError = (error: any) => report(explain(error ?? {}));
  process.on('unhandledRejection', onError).on('uncaughtException', onError);
  const engine = createEngine(system);
  const native = createExpoModules(device);
  // Android's view takes an address for a name, as it stands there.
  const fileAt = (address: string) => (system === 'android' ? encodeURI(address) : address);
  const views = createViews(device, report, one => native.modules.FileSystem!.info(fileAt(one)).exists);
  const modules: Record<string, object> = {
    ...createReactNativeModules(device, onError),
    NativeDOMCxx: silentModule(views.dom),
  };
  /** What native code may call in the app. */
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
    // What the app writes to the console as an error is reported like one.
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
    /** A window is made: at the start, and whenever the system makes it anew. */
    openWindow(): void {
      surface += 10;
      callable.AppRegistry!().runApplication('main', { rootTag: surface + 1, initialProps: {} }, 1);
    },
    closeWindow: () => engine.scope.RN$stopSurface(surface + 1),
    emit: (name: string, event: object) => callable.RCTDeviceEventEmitter!().emit(name, event),
  };
}
export type Phone = ReturnType<typeof startPhone>;
