import type { ComponentType } from 'react';
import type { ListFilterEntry } from './data';
import { Observable } from './observable';

/**
 * A screen: a component, or a definition of a list or form with the component that draws it. `method` reads a list's
 * rows; `typedCodeFilters` restrict which of them a typed code can find.
 */
type ScreenModule =
  ComponentType<any> | { draw: ComponentType<any>; method?: string; typedCodeFilters?(): ListFilterEntry[] };
/** Screens by name, each with a function that loads it. */
export type ScreenTable = Record<string, () => Promise<ScreenModule>>;

/**
 * How the tests open a screen, where its declaration doesn't say it. Stands in the folder's examples.ts under the
 * screen's name. The app never reads it.
 */
export interface ScreenExample {
  /** The table whose first row is opened as the record. */
  row?: string;
  /** Chooses another row than the first. */
  where?(row: any): boolean;
  /** Further props. */
  props?: object | ((row: any) => object);
  /**
   * The screen from which this one is opened, with the steps to take there: press a button or tab, hold a text, type a
   * code.
   */
  from?: string;
  steps?: (string | RegExp | { hold: string } | { type: string; into: string })[];
  /** A text to look for, if the screen has neither rows nor fields. */
  shows?: string;
}
export type ScreenExamples = Record<string, ScreenExample>;

let screens = new Map<string, () => Promise<ScreenModule>>();

/** Replaces all known screens by those of these tables. Throws if two have the same name. */
export function registerScreens(...tables: ScreenTable[]): void {
  const joined: typeof screens = new Map();
  for (const screens of tables)
    for (const [name, load] of Object.entries(screens)) {
      if (joined.has(name)) throw new Error(`Screen ${name} is registered twice`);
      joined.set(name, load);
    }
  // Replace all at once, as each reload during development registers the screens again.
  screens = joined;
}

let loadOtherScreens: (() => Promise<unknown>) | undefined;
let otherScreens: Promise<unknown> | undefined;

/** Sets the function that loads the screens that aren't needed before the login. Loads nothing yet. */
export function registerScreenLoader(load: () => Promise<unknown>): void {
  loadOtherScreens = load;
  otherScreens = undefined;
}

/**
 * Loads the screens that aren't needed before the login, if that hasn't been done, and waits for them. Opens none.
 * Rejects without a network; the next call tries again.
 */
export async function waitForAllScreens(): Promise<void> {
  otherScreens ??= loadOtherScreens?.().catch(error => {
    otherScreens = undefined;
    throw error;
  });
  await otherScreens;
}

/** Functions that are called after a login, once the main menu is open. */
export const tasksAfterLogin = new Observable<readonly (() => Promise<void>)[]>([]);

/** Returns whether this build has a screen of this name. */
export const isRegistered = (name: string): boolean => screens.has(name);
/** Returns whether a menu entry can be shown: it opens no screen, or one that this build has. */
export const isScreenAvailable = ({ screen }: { screen?: string }): boolean =>
  !screen || isRegistered(screen);
/** Returns the names of all known screens. */
export const registeredNames = (): string[] => [...screens.keys()];

/**
 * Loads a screen's code and returns its component; opens nothing. Rejects if there is no such screen, or no network in
 * a browser.
 */
export async function loadScreen(name: string): Promise<ComponentType<any>> {
  const load = screens.get(name);
  if (!load) throw new Error(`Screen ${name} is not registered`);
  const screen = await load();
  return typeof screen === 'object' && 'draw' in screen ? screen.draw : (screen as ComponentType<any>);
}

/**
 * Loads a screen's definition, to look something up in it. Undefined if there is no such screen; rejects if it can't be
 * loaded.
 */
export const loadDefinition = (name: string): Promise<ScreenModule> | undefined => screens.get(name)?.();
