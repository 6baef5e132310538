/** Replaces Expo's native modules, and the classes that they are made of. */
import { randomUUID } from 'node:crypto';
import { createFileSystem } from './files.ts';
import { type Device, type Module, silentModule } from './modules.ts';

class EventEmitter {
  listeners: Record<string, Set<(...args: any[]) => void>> = {};
  addListener(name: string, listener: (...args: any[]) => void) {
    this.listeners[name] ??= new Set();
    this.listeners[name].add(listener);
    return { remove: () => this.removeListener(name, listener) };
  }
  removeListener(name: string, listener: (...args: any[]) => void) {
    this.listeners[name]?.delete(listener);
  }
  removeAllListeners(name: string) {
    delete this.listeners[name];
  }
  listenerCount(name: string) {
    return this.listeners[name]?.size ?? 0;
  }
  emit(name: string, ...args: any[]) {
    for (const listener of [...(this.listeners[name] ?? [])]) listener(...args);
  }
}
class NativeModule extends EventEmitter {}
class SharedObject extends EventEmitter {
  release() {}
}
class SharedRef extends SharedObject {}

/** The answer to a request. The app's `fetch` is made of this and `NativeRequest`. */
class NativeResponse extends SharedObject {
  answer?: Response;
  get _rawHeaders() {
    return [...(this.answer?.headers ?? [])];
  }
  get status() {
    return this.answer?.status ?? 0;
  }
  get statusText() {
    return this.answer?.statusText ?? '';
  }
  get url() {
    return this.answer?.url ?? '';
  }
  get redirected() {
    return this.answer?.redirected ?? false;
  }
  get bodyUsed() {
    return this.answer?.bodyUsed ?? false;
  }
  startStreaming() {
    return this.answer!.bytes();
  }
  cancelStreaming() {}
  arrayBuffer() {
    return this.answer!.arrayBuffer();
  }
  text() {
    return this.answer!.text();
  }
}

/** `open`: how many requests have no answer yet. */
export const requests = { open: 0 };

class NativeRequest extends SharedObject {
  #response: NativeResponse;
  #cancel = new AbortController();
  constructor(response: NativeResponse) {
    super();
    this.#response = response;
  }
  async start(url: string, { credentials, ...init }: RequestInit, body: Uint8Array<ArrayBuffer> | null) {
    requests.open++;
    try {
      this.#response.answer = await fetch(url, { ...init, body, signal: this.#cancel.signal });
    } finally {
      requests.open--;
    }
  }
  cancel() {
    this.#cancel.abort();
  }
}

/** Returns a module with these members and the events of all Expo modules. Other methods do nothing. */
const module = (members: Module = {}): Module => silentModule(Object.assign(new NativeModule(), members));

/** Modules that need no answers. */
const SILENT_MODULES =
  `ExpoAsset ExpoFontLoader ExpoKeepAwake ExpoPrint ExpoSharing ExpoDocumentPicker ExpoImageManipulator
  ExponentImagePicker ExpoNotificationPresenter ExpoNotificationScheduler ExpoNotificationsEmitter
  ExpoNotificationChannelManager ExpoNotificationsHandlerModule ExpoBadgeModule ExpoApplication
  ExpoTopicSubscriptionModule NotificationsServerRegistrationModule`.split(/\s+/);

export function createExpoModules({ system }: Device) {
  const granted = async () => ({ granted: true, status: 'granted', canAskAgain: true, expires: 'never' });
  const secrets = new Map<string, string>();
  const position = { coords: { latitude: 41.01, longitude: 28.97, accuracy: 10 }, timestamp: 0 };
  const modules: Record<string, Module> = {
    ...Object.fromEntries(SILENT_MODULES.map(name => [name, module()])),
    ExponentConstants: module({
      manifest: { name: 'NUV Mobile', slug: 'nuv-mobile' },
      executionEnvironment: 'bare',
    }),
    ExpoUpdates: Object.assign(new NativeModule(), { isEnabled: false }),
    ExpoFetchModule: module({ NativeRequest, NativeResponse }),
    ExpoNetwork: module({ getNetworkStateAsync: async () => ({ type: 'WIFI', isConnected: true }) }),
    ExpoSecureStore: module({
      getValueWithKeyAsync: async (key: string) => secrets.get(key) ?? null,
      setValueWithKeyAsync: async (value: string, key: string) => void secrets.set(key, value),
      deleteValueWithKeyAsync: async (key: string) => void secrets.delete(key),
    }),
    ExpoPushTokenManager: module({ getDevicePushTokenAsync: async () => 'token' }),
    ExpoNotificationPermissionsModule: module({
      getPermissionsAsync: granted,
      requestPermissionsAsync: granted,
    }),
    ExpoCamera: module({ getCameraPermissionsAsync: granted, requestCameraPermissionsAsync: granted }),
    ExpoLocation: module({
      requestForegroundPermissionsAsync: granted,
      getCurrentPositionAsync: async () => position,
    }),
    ExpoAudio: module({
      AudioPlayer: SharedObject,
      AudioRecorder: SharedObject,
      AudioPlaylist: SharedObject,
      AudioStream: SharedObject,
    }),
    FileSystem: module(createFileSystem(SharedObject)),
    ...(system === 'android' && {
      PaymentTerminal: module({ answer: async () => null }),
      BluetoothSerial: module({
        isConnected: async () => false,
        disconnect: async () => {},
        paired: async () => [],
      }),
    }),
  };
  const getViewConfig = () => ({ validAttributes: {}, directEventTypes: {} });
  return { EventEmitter, NativeModule, SharedObject, SharedRef, modules, getViewConfig, uuidv4: randomUUID };
}
