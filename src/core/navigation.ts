import {
  CommonActions,
  createNavigationContainerRef,
  type InitialState,
  type NavigationAction,
  StackActions,
  usePreventRemove,
} from '@react-navigation/native';
import { createContext, useContext, useEffect, useEffectEvent, useState, useSyncExternalStore } from 'react';
import { BackHandler, Platform } from 'react-native';
import { infoPanel } from './infoPanel';
import { toJson } from './json';
import { Observable, useObservable } from './observable';
import { isRegistered } from './screenRegistry';
import { translate } from './translate';

/** The router. Only this file uses it. */
export const navigationRef = createNavigationContainerRef<{ screen: { id: string } }>();

/** The name of the screen that is in front. */
export const route = new Observable('');

/** A screen that is open, and what it was opened with. */
interface OpenedScreen {
  id: string;
  name: string;
  props: Record<string, unknown>;
  resolve?: (answer: any) => void;
  /** The screen stays open when those below it close. */
  isIndependent?: true;
  isReloadable?: boolean;
  /** The state that the screen works on, and whether it was started. */
  model?: unknown;
  hasStarted?: boolean;
}

/** What is stored of a screen to open it again. */
export type StoredScreen = Pick<OpenedScreen, 'name' | 'props'>;

interface PushOptions {
  /**
   * The screen reads all that it shows from the server, so a browser can open it again after the page was reloaded.
   * Don't set it where the props say what has been done so far.
   */
  isReloadable?: boolean;
}

/** The open screens by id. The router itself can't hold functions and 64-bit keys. */
const openedScreens = new Map<string, OpenedScreen>();
let lastNumber = 0;
/** Runs while a screen is being opened. Further ones are ignored meanwhile, so that a double tap opens one. */
let pushLock: ReturnType<typeof setTimeout> | undefined;
const PUSH_LOCK_MS = 1000;

/** Allows screens to be opened again. */
function releasePushLock(): void {
  clearTimeout(pushLock);
  pushLock = undefined;
}

/** Adds a screen to `openedScreens` with a new id and returns it. Shows nothing yet. */
function addOpenedScreen(name: string, props: object = {}): OpenedScreen {
  const screen = { id: `${name}#${++lastNumber}`, name, props: props as Record<string, unknown> };
  openedScreens.set(screen.id, screen);
  return screen;
}

/** Does the same as `navigation.push`, and returns the opened screen. Undefined if it wasn't opened. */
function push(name: string, props?: object): OpenedScreen | undefined {
  if (pushLock || !navigationRef.isReady()) return undefined;
  if (!isRegistered(name)) {
    infoPanel.updatePanel(`${name}: ${translate._('Bu ekran mobil uygulamada henüz yok.')}`, 'Warning');
    return undefined;
  }
  pushLock = setTimeout(releasePushLock, PUSH_LOCK_MS);
  const screen = addOpenedScreen(name, props);
  navigationRef.dispatch(StackActions.push('screen', { id: screen.id }));
  return screen;
}

let isClosing = false;

/** Closes screens without asking about unsaved changes. The caller has done that. */
function closeWithoutAsking(action: NavigationAction): void {
  isClosing = true;
  navigationRef.dispatch(action);
  isClosing = false;
}

/**
 * The open screens as the router knows them. Android deletes all components when it creates the window anew, as after a
 * change of the font size.
 */
let state: InitialState | undefined;

/** Returns the open screens as the router knows them, the front one last. */
const routes = () => (navigationRef.current ? navigationRef.getRootState() : state)?.routes ?? [];
const idOf = (route: { params?: object }) => (route.params as { id: string }).id;

export const navigation = {
  isRegistered,

  /**
   * Opens a screen by its name. Shows a message if this build doesn't have it. Does nothing while another one is just
   * being opened.
   */
  push(name: string, props?: object, { isReloadable }: PushOptions = {}): void {
    const screen = push(name, props);
    if (screen) screen.isReloadable = isReloadable;
  },

  /** Opens a screen that can be opened from anywhere, such as the chat. It stays open when a screen below it closes. */
  pushIndependent(name: string): void {
    const screen = push(name);
    if (screen) screen.isIndependent = true;
  },

  /**
   * Opens a screen and waits until it closes. Returns what it hands back with `closeWithAnswer`. Undefined if the user
   * leaves it without that, or if it can't be opened.
   */
  openScreen<T = unknown>(name: string, props?: object): Promise<T | undefined> {
    const screen = push(name, props);
    if (!screen) return Promise.resolve(undefined);
    return new Promise(resolve => {
      screen.resolve = resolve;
    });
  },

  /**
   * Hands a result back to whoever has opened the screen with `openScreen`, and closes it. With `staysOpen` the caller
   * closes it later, as it still has to ask something.
   */
  closeWithAnswer(componentId: string, value: unknown, { staysOpen = false } = {}): void {
    const screen = openedScreens.get(componentId);
    const resolve = screen?.resolve;
    if (screen) screen.resolve = undefined;
    if (!staysOpen) navigation.pop(componentId);
    resolve?.(value);
  },

  /**
   * Closes a screen and all that were opened from it, without asking about unsaved changes; the front one if no id is
   * given. Does nothing if the screen is closed already, or is the first one.
   */
  pop(componentId?: string): void {
    const open = routes();
    const index = componentId ? open.findIndex(route => idOf(route) === componentId) : open.length - 1;
    if (index < 1) return;
    const aside = open.findIndex((route, at) => at > index && openedScreens.get(idOf(route))?.isIndependent);
    if (aside < 0) closeWithoutAsking(StackActions.pop(open.length - index));
    else {
      const left = [...open.slice(0, index), ...open.slice(aside)];
      closeWithoutAsking(CommonActions.reset({ index: left.length - 1, routes: left }));
    }
  },

  /** Closes all screens but the first, without asking. */
  popToRoot(): void {
    closeWithoutAsking(StackActions.popToTop());
  },

  /**
   * Closes all screens without asking and opens this one as the first. Opens `others` above it, up to the first that
   * this build doesn't have.
   */
  setRoot(name: string, props?: object, others: readonly StoredScreen[] = []): void {
    releasePushLock();
    const opened = [addOpenedScreen(name, props)];
    for (const { name, props } of others) {
      if (!isRegistered(name)) break;
      opened.push(Object.assign(addOpenedScreen(name, props), { isReloadable: true }));
    }
    const routes = opened.map(({ id }) => ({ name: 'screen', params: { id } }));
    closeWithoutAsking(CommonActions.reset({ index: routes.length - 1, routes }));
  },

  /** Returns whether the screen with this id is still open, in front or below others. */
  isOpen: (componentId: string): boolean => routes().some(route => idOf(route) === componentId),

  /** Returns the id of the front screen. Undefined if there is none yet. */
  currentComponentId(): string | undefined {
    const route = routes().at(-1);
    return route && idOf(route);
  },

  /** Returns the id of the screen below this one. Undefined if it is the lowest, or isn't open. */
  screenBelow(componentId: string): string | undefined {
    const at = routes().findIndex(route => idOf(route) === componentId);
    return at > 0 ? idOf(routes()[at - 1]!) : undefined;
  },
};

/** Returns whether a value consists of texts, numbers, lists and simple objects only, so that it can be stored. */
function isPlainData(value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return typeof value !== 'function';
  const isSimple = Array.isArray(value) || Object.getPrototypeOf(value) === Object.prototype;
  return isSimple && Object.values(value).every(isPlainData);
}

/** A screen that was opened with more, such as a photo, isn't stored. */
const MAX_PROPS_LENGTH = 20_000;

/**
 * Returns the screens to open again after the browser has reloaded the page: those above the first one, up to the first
 * that can't be opened again. Opens none.
 */
export function reloadableScreens(): StoredScreen[] {
  const found: StoredScreen[] = [];
  for (const route of routes().slice(1)) {
    const { name, props, isReloadable } = openedScreens.get(idOf(route)) ?? {};
    if (!name || !props || !isReloadable || !isPlainData(props)) break;
    if (toJson(props).length > MAX_PROPS_LENGTH) break;
    found.push({ name, props });
  }
  return found;
}

/** Finds an open screen by its id. Undefined if it was closed. */
export const findOpenedScreen = (id: string): OpenedScreen | undefined => openedScreens.get(id);

/**
 * Returns the screens that the router begins with: those that were open before Android made the window anew, else the
 * one named `first`.
 */
export const initialRouterState = (first: string): InitialState => {
  state ??= { routes: [{ name: 'screen', params: { id: addOpenedScreen(first).id } }] };
  return state;
};

/** The ids of the open screens before the last change, the front one last. */
let previousIds: readonly string[] = [];

/**
 * Must be called after every change of the open screens. Sets `route`, gives undefined to those who wait for a closed
 * screen, and calls the `useOnReappear` listeners.
 */
export function onRouterStateChange(): void {
  state = navigationRef.getRootState();
  const open = routes().map(idOf);
  const isBack = previousIds.includes(open.at(-1)!) && previousIds.at(-1) !== open.at(-1);
  previousIds = open;
  for (const [id, screen] of openedScreens)
    if (!open.includes(id)) {
      openedScreens.delete(id);
      screen.resolve?.(undefined);
    }
  const top = openedScreens.get(open.at(-1) ?? '');
  if (top && route.get() !== top.name) {
    route.set(top.name);
    infoPanel.onScreenChanged();
  }
  releasePushLock();
  if (isBack)
    for (const listener of [...reappearListeners]) if (listener.componentId === top?.id) listener.run();
}

/**
 * Returns the object that a screen works on. `create` makes it once, and it lasts until the screen closes, even if
 * Android deletes all components meanwhile. `start` is called once, after the first draw.
 */
export function useScreenModel<T>(componentId: string, create: () => T, start?: (model: T) => void): T {
  const [screen] = useState<Partial<OpenedScreen>>(() => {
    const known: Partial<OpenedScreen> = openedScreens.get(componentId) ?? {};
    known.model ??= create();
    return known;
  });
  const model = screen.model as T;
  useEffect(() => {
    if (screen.hasStarted) return;
    screen.hasStarted = true;
    start?.(model);
  }, [screen]);
  return model;
}

const reappearListeners = new Set<{ componentId: string; run: () => void }>();

/**
 * Calls `run` whenever the screen is in front again after another one above it was closed. Not when it opens, or when
 * the user comes back to the app.
 */
export function useOnReappear(componentId: string, run: () => void): void {
  const onAppear = useEffectEvent(run);
  useEffect(() => {
    const listener = { componentId, run: () => onAppear() };
    reappearListeners.add(listener);
    return () => {
      reappearListeners.delete(listener);
    };
  }, [componentId]);
}

/** Returns the id of the front screen. Undefined also before the router is ready. */
const frontScreenId = () => (navigationRef.isReady() ? navigation.currentComponentId() : undefined);
/** Calls the listener when screens open or close. Returns a function that ends this. */
const subscribeToFront = (listener: () => void) => navigationRef.addListener('state', listener);

/** Waits until the screen is in front, for as long as others cover it. Returns false if it was closed instead. */
export const waitUntilInFront = (componentId: string | undefined): Promise<boolean> =>
  new Promise(resolve => {
    /** Ends the wait if the screen is in front now, or was closed. */
    const check = () => {
      const isFront = frontScreenId() === componentId;
      if (!isFront && navigation.isOpen(componentId ?? '')) return;
      unsubscribe();
      resolve(isFront);
    };
    const unsubscribe = subscribeToFront(check);
    check();
  });

/**
 * Returns a signal that is aborted when the screen now in front closes, not when another one covers it. Give it to
 * dialogs that mean nothing without their screen.
 */
export function signalOfFrontScreen(): AbortSignal {
  const componentId = frontScreenId();
  const closed = new AbortController();
  const unsubscribe = subscribeToFront(() => {
    if (navigation.isOpen(componentId ?? '')) return;
    unsubscribe();
    closed.abort();
  });
  return closed.signal;
}

/** Returns the id of the front screen and draws the component again when that changes. */
export const useFrontScreenId = (): string | undefined =>
  useSyncExternalStore(subscribeToFront, frontScreenId, frontScreenId);

/** The id of the screen in which a component is drawn. Undefined for what is drawn above all screens. */
export const ScreenIdContext = createContext<string | undefined>(undefined);

type BackHandlerFunction = () => boolean;
const backHandlers = new Observable<
  readonly { componentId: string | undefined; handle: BackHandlerFunction }[]
>([]);

/**
 * Calls `handler` when the user presses the back key, or Escape or Back in a browser, unless another screen covers this
 * one. The handler added last comes first. One that returns true has handled the key; if none does, the front screen
 * closes.
 */
export function useBackHandler(handler: BackHandlerFunction, active = true): void {
  const onBack = useEffectEvent(handler);
  const componentId = useContext(ScreenIdContext);
  useEffect(() => {
    if (!active) return;
    const listener = { componentId, handle: () => onBack() };
    backHandlers.set([...backHandlers.get(), listener]);
    return () => backHandlers.set(backHandlers.get().filter(one => one !== listener));
  }, [active, componentId]);
}

/** Adds a callback to a set for as long as the component is mounted. Doesn't call it. */
function useRegistered<T>(registered: Set<() => T>, callback: () => T): void {
  const ask = useEffectEvent(callback);
  useEffect(() => {
    const listener = () => ask();
    registered.add(listener);
    return () => {
      registered.delete(listener);
    };
  }, [registered]);
}

const unsaved = new Set<() => boolean>();
const warnings = new Set<() => Promise<string | undefined>>();

/**
 * Tells the app how to find out whether this screen has unsaved changes. `isUnsaved` is called before all screens are
 * closed, as at a logout, not when only this one closes.
 */
export const useUnsavedCheck = (isUnsaved: () => boolean): void => useRegistered(unsaved, isUnsaved);

/**
 * Tells the app which question to ask before it closes all screens, in place of the usual one, such as that money was
 * taken. `warning` gives undefined if there is none.
 */
export const useLeaveWarning = (warning: () => Promise<string | undefined>): void =>
  useRegistered(warnings, warning);

/** Returns whether any open screen has unsaved changes. */
export const hasAnyUnsavedChanges = (): boolean => [...unsaved].some(isUnsaved => isUnsaved());

/** Key of the usual question about unsaved changes. */
export const UNSAVED_QUESTION = 'sis00250';

/**
 * Returns the question to ask before all screens are closed; the caller asks it. Undefined if nothing would be lost.
 */
export async function findLeaveQuestion(): Promise<string | undefined> {
  const questions = await Promise.all([...warnings].map(warning => warning()));
  return questions.find(Boolean) ?? (hasAnyUnsavedChanges() ? UNSAVED_QUESTION : undefined);
}

/**
 * Handles the back key: calls the back handlers, or else closes the front screen. Returns false if none has handled the
 * key and only the first screen is open; Android then leaves the app.
 */
function handleBack(): boolean {
  const frontId = navigation.currentComponentId();
  for (const { componentId, handle } of [...backHandlers.get()].reverse())
    if ((!componentId || componentId === frontId) && handle()) return true;
  if (routes().length < 2) return false;
  navigation.pop();
  return true;
}

/** Treats an iPhone's swipe from the edge like the back key on screens that have a back handler. */
export function EdgeSwipe({ componentId }: { componentId: string }): null {
  const guarded = useObservable(backHandlers, all =>
    all.some(handler => handler.componentId === componentId),
  );
  usePreventRemove(guarded, ({ data }) => {
    if (isClosing) navigationRef.dispatch(data.action);
    else handleBack();
  });
  return null;
}

const SPARE_ENTRY = 'spare';

let mayCloseUnasked = false;
/** Keeps the browser from asking about unsaved changes when the page closes. Call it once the user has agreed. */
export const letPageClose = (): void => {
  mayCloseUnasked = true;
};

/**
 * Listens to the device's back key; in a browser also to Escape and the back button, and has the browser ask before the
 * page closes with unsaved changes. Returns a function that ends this.
 */
export function startBackHandling(): () => void {
  if (Platform.OS !== 'web') {
    const listener = BackHandler.addEventListener('hardwareBackPress', handleBack);
    return () => listener.remove();
  }
  // A spare entry in the history keeps the browser's back button from leaving the page. Browsers skip entries that were
  // made without a touch or key, so the first touch makes it, and after each Back it is made again.
  const spare = () => history.state === SPARE_ENTRY || history.pushState(SPARE_ENTRY, '');
  const onKey = (event: KeyboardEvent) => {
    // Browsers don't count Escape as a key for the history.
    if (event.key !== 'Escape') spare();
    else if (!event.defaultPrevented && handleBack()) event.preventDefault();
  };
  const onPop = () => {
    if (history.state === SPARE_ENTRY) return;
    history.forward();
    handleBack();
  };
  const onUnload = (event: BeforeUnloadEvent) => {
    if (mayCloseUnasked || !hasAnyUnsavedChanges()) return;
    event.preventDefault();
    // Chrome and Edge up to 118 need this in place of preventDefault.
    event.returnValue = true;
  };
  // In the capture phase, as text fields don't let their keys bubble up.
  window.addEventListener('click', spare, true);
  window.addEventListener('keydown', onKey, true);
  window.addEventListener('popstate', onPop);
  window.addEventListener('beforeunload', onUnload);
  return () => {
    window.removeEventListener('click', spare, true);
    window.removeEventListener('keydown', onKey, true);
    window.removeEventListener('popstate', onPop);
    window.removeEventListener('beforeunload', onUnload);
  };
}
