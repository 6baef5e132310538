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
import { Observable, useObservable } from './observable';
import { isRegistered } from './screenRegistry';
import { translate } from './translate';

/** The one module that knows the router. Screens are opened by their registered names. */
export const navigationRef = createNavigationContainerRef<{ screen: { id: string } }>();

/** The registered name of the screen now showing. */
export const route = new Observable('');

interface OpenedScreen {
  id: string;
  name: string;
  props: Record<string, unknown>;
  resolve?: (answer: any) => void;
  /** The screen has nothing to do with those below it, and stays open when they close. */
  isAside?: true;
  /** What the screen works on, and whether that has begun. */
  work?: unknown;
  begun?: boolean;
}

/** What was handed to each open screen: functions and 64-bit keys have no place in a router's state. */
const openings = new Map<string, OpenedScreen>();
let serial = 0;
/** A push is under way: until its screen appears, further pushes are dropped, so that a double tap opens one. */
let lock: ReturnType<typeof setTimeout> | undefined;
const LOCK_MS = 1000;

function release(): void {
  clearTimeout(lock);
  lock = undefined;
}

function create(name: string, props: object = {}): OpenedScreen {
  const opening = { id: `${name}#${++serial}`, name, props: props as Record<string, unknown> };
  openings.set(opening.id, opening);
  return opening;
}

function push(name: string, props?: object): OpenedScreen | undefined {
  if (lock || !navigationRef.isReady()) return undefined;
  if (!isRegistered(name)) {
    infoPanel.updatePanel(`${name}: ${translate._('Bu ekran mobil uygulamada henüz yok.')}`, 'Warning');
    return undefined;
  }
  lock = setTimeout(release, LOCK_MS);
  const opening = create(name, props);
  navigationRef.dispatch(StackActions.push('screen', { id: opening.id }));
  return opening;
}

let closing = false;

/** Closes screens without asking them: whoever calls this has done so. */
function close(action: NavigationAction): void {
  closing = true;
  navigationRef.dispatch(action);
  closing = false;
}

/**
 * The open screens, as the router has them. They outlive it: Android throws every component away when it makes the
 * window anew, as after a change of the font size.
 */
let state: InitialState | undefined;

const routes = () => (navigationRef.current ? navigationRef.getRootState() : state)?.routes ?? [];
const idOf = (route: { params?: object }) => (route.params as { id: string }).id;

export const navigation = {
  isRegistered,

  push(name: string, props?: object): void {
    push(name, props);
  },

  /** For what can be opened from anywhere, such as the chat: a save that ends below it doesn't take it away. */
  pushIndependent(name: string): void {
    const opening = push(name);
    if (opening) opening.isAside = true;
  },

  /** Opens a screen and waits for what it answers; undefined when it was left without an answer. */
  openScreen<T = unknown>(name: string, props?: object): Promise<T | undefined> {
    const opening = push(name, props);
    if (!opening) return Promise.resolve(undefined);
    return new Promise(resolve => {
      opening.resolve = resolve;
    });
  },

  /** Closes a screen with its answer. One that `stays` has still something to ask, and its opener needn't wait for that. */
  closeWithAnswer(componentId: string, value: unknown, stays = false): void {
    const opening = openings.get(componentId);
    const resolve = opening?.resolve;
    if (opening) opening.resolve = undefined;
    if (!stays) navigation.pop(componentId);
    resolve?.(value);
  },

  /** Closes a screen with all that was opened from it; without an id, the topmost. */
  pop(componentId?: string): void {
    const open = routes();
    const index = componentId ? open.findIndex(route => idOf(route) === componentId) : open.length - 1;
    if (index < 1) return;
    const aside = open.findIndex((route, at) => at > index && openings.get(idOf(route))?.isAside);
    if (aside < 0) close(StackActions.pop(open.length - index));
    else {
      const left = [...open.slice(0, index), ...open.slice(aside)];
      close(CommonActions.reset({ index: left.length - 1, routes: left }));
    }
  },

  popToRoot(): void {
    close(StackActions.popToTop());
  },

  /** Closes every screen and starts anew with this one. */
  setRoot(name: string, props?: object): void {
    release();
    const { id } = create(name, props);
    close(CommonActions.reset({ index: 0, routes: [{ name: 'screen', params: { id } }] }));
  },

  isOpen: (componentId: string): boolean => routes().some(route => idOf(route) === componentId),

  currentComponentId(): string | undefined {
    const route = routes().at(-1);
    return route && idOf(route);
  },
};

/** For the frame: what an opened screen is and was given. */
export const findOpenedScreen = (id: string): OpenedScreen | undefined => openings.get(id);

/** What the router starts with: this screen, or those that were open. */
export const initialRouterState = (first: string): InitialState => {
  state ??= { routes: [{ name: 'screen', params: { id: create(first).id } }] };
  return state;
};

/** The open screens when the routes changed the last time, the topmost one last. */
let before: readonly string[] = [];

/** The router's state has changed: whoever waits for a closed screen is told, and the frame learns the route. */
export function onRouterStateChange(): void {
  state = navigationRef.getRootState();
  const open = routes().map(idOf);
  const isBack = before.includes(open.at(-1)!) && before.at(-1) !== open.at(-1);
  before = open;
  for (const [id, opening] of openings)
    if (!open.includes(id)) {
      openings.delete(id);
      opening.resolve?.(undefined);
    }
  const top = openings.get(open.at(-1) ?? '');
  if (top && route.get() !== top.name) {
    route.set(top.name);
    infoPanel.onScreenChanged();
  }
  release();
  if (isBack) for (const listener of [...appeared]) if (listener.componentId === top?.id) listener.run();
}

/**
 * What a screen works on, with all that was typed there. It lasts from the opening to the closing, also when the window and
 * all components in it are made anew meanwhile. `begin` runs once.
 */
export function useScreenModel<T>(componentId: string, make: () => T, begin?: (work: T) => void): T {
  const [opening] = useState<Partial<OpenedScreen>>(() => {
    const known: Partial<OpenedScreen> = openings.get(componentId) ?? {};
    known.work ??= make();
    return known;
  });
  const work = opening.work as T;
  useEffect(() => {
    if (opening.begun) return;
    opening.begun = true;
    begin?.(work);
  }, [opening]);
  return work;
}

const appeared = new Set<{ componentId: string; run: () => void }>();

/** Runs when the screen comes back into view after another one stood above it. */
export function useOnReappear(componentId: string, run: () => void): void {
  const onAppear = useEffectEvent(run);
  useEffect(() => {
    const listener = { componentId, run: () => onAppear() };
    appeared.add(listener);
    return () => {
      appeared.delete(listener);
    };
  }, [componentId]);
}

const front = () => (navigationRef.isReady() ? navigation.currentComponentId() : undefined);
const followFront = (listener: () => void) => navigationRef.addListener('state', listener);

/** Waits until a screen stands above all others again; false when it was closed. */
export const waitUntilInFront = (componentId: string | undefined): Promise<boolean> =>
  new Promise(resolve => {
    const look = () => {
      const isFront = front() === componentId;
      if (!isFront && navigation.isOpen(componentId ?? '')) return;
      unfollow();
      resolve(isFront);
    };
    const unfollow = followFront(look);
    look();
  });

/** Ends with the screen that is in front now, for what means nothing without it. */
export function signalOfFrontScreen(): AbortSignal {
  const componentId = front();
  const closed = new AbortController();
  const unfollow = followFront(() => {
    if (navigation.isOpen(componentId ?? '')) return;
    unfollow();
    closed.abort();
  });
  return closed.signal;
}

/** The id of the screen that stands above all others. */
export const useFrontScreenId = (): string | undefined => useSyncExternalStore(followFront, front, front);

/** The id of the screen that a component is drawn in; none for what stands above the screens. */
export const ScreenIdContext = createContext<string | undefined>(undefined);

type BackHandlerFunction = () => boolean;
const backHandlers = new Observable<
  readonly { componentId: string | undefined; handle: BackHandlerFunction }[]
>([]);

/**
 * The device's back key, and Escape or the back button in a browser. The handler registered last is asked
 * first; one that answers true has dealt with it. Back always means "leave it": it never confirms. A screen
 * that is covered by another one isn't asked.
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

/** Adds to what the open screens have to say before they are closed; each is asked when it is needed. */
function useWord<T>(words: Set<() => T>, word: () => T): void {
  const ask = useEffectEvent(word);
  useEffect(() => {
    const listener = () => ask();
    words.add(listener);
    return () => {
      words.delete(listener);
    };
  }, [words]);
}

const unsaved = new Set<() => boolean>();
const warnings = new Set<() => Promise<string | undefined>>();

/** Tells of typed input that would be lost, for steps that close several screens at once. */
export const useUnsavedCheck = (isUnsaved: () => boolean): void => useWord(unsaved, isUnsaved);

/** Tells what weighs more than typed input, such as money that was taken: said instead of the usual question. */
export const useLeaveWarning = (warning: () => Promise<string | undefined>): void =>
  useWord(warnings, warning);

export const hasAnyUnsavedChanges = (): boolean => [...unsaved].some(isUnsaved => isUnsaved());

/** Key of the usual question. */
export const UNSAVED_QUESTION = 'sis00250';

/** What to ask somebody who is about to close every screen; nothing when nothing would be lost. */
export async function findLeaveQuestion(): Promise<string | undefined> {
  const said = await Promise.all([...warnings].map(warning => warning()));
  return said.find(Boolean) ?? (hasAnyUnsavedChanges() ? UNSAVED_QUESTION : undefined);
}

function back(): boolean {
  const shown = navigation.currentComponentId();
  for (const { componentId, handle } of [...backHandlers.get()].reverse())
    if ((!componentId || componentId === shown) && handle()) return true;
  if (routes().length < 2) return false;
  navigation.pop();
  return true;
}

/**
 * An iPhone closes a screen by a swipe from its edge. Where the screen has something to say to the back key, the swipe is
 * taken for that key, so there is one way out.
 */
export function EdgeSwipe({ componentId }: { componentId: string }): null {
  const guarded = useObservable(backHandlers, all =>
    all.some(handler => handler.componentId === componentId),
  );
  usePreventRemove(guarded, ({ data }) => {
    if (closing) navigationRef.dispatch(data.action);
    else back();
  });
  return null;
}

const SPARE = 'spare';

/** Listens to the back key for the whole app; in a browser also to the page being closed or loaded again. */
export function listenToBack(): () => void {
  if (Platform.OS !== 'web') {
    const listener = BackHandler.addEventListener('hardwareBackPress', back);
    return () => listener.remove();
  }
  // A spare entry in the browser's history keeps its back button from leaving the page with all that was typed. Browsers
  // pass over an entry that comes without a touch or a key: so the first one makes it, and each Back returns to it.
  const spare = () => history.state === SPARE || history.pushState(SPARE, '');
  const onKey = (event: KeyboardEvent) => {
    // The only key that doesn't count.
    if (event.key !== 'Escape') spare();
    else if (!event.defaultPrevented && back()) event.preventDefault();
  };
  const onPop = () => {
    if (history.state === SPARE) return;
    history.forward();
    back();
  };
  const onUnload = (event: BeforeUnloadEvent) => {
    if (!hasAnyUnsavedChanges()) return;
    event.preventDefault();
    // All that Chrome and Edge up to 118 look at.
    event.returnValue = true;
  };
  // On the way down: a text field keeps its keys from coming up.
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
