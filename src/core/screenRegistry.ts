import type { ComponentType } from 'react';
import type { ListFilterEntry } from './data';
import { Observable } from './observable';

/**
 * A screen is a component, or a definition that one of the engines draws. Engines add their `draw` to what they
 * define, so the registry needs to know none of them. A list's `method` gives its rows: fields that point into the list
 * look typed codes up there, among those that are `offered`.
 */
type ScreenModule =
  ComponentType<any> | { draw: ComponentType<any>; method?: string; offered?(): ListFilterEntry[] };
export type ScreenTable = Record<string, () => Promise<ScreenModule>>;

/**
 * How the check of all screens opens one, where its declaration doesn't say it: in the area's examples.ts, under the
 * screen's registered name. The app itself never reads it.
 */
export interface ScreenExample {
  /** The table whose first row is handed over as the record, and which row it has to be. */
  row?: string;
  where?(row: any): boolean;
  /** What the opener hands over besides. */
  props?: object | ((row: any) => object);
  /** The screen that opens this one, and what is done there: a button or tab, a text held down, a code typed. */
  from?: string;
  steps?: (string | RegExp | { hold: string } | { type: string; into: string })[];
  /** What is read there, where a screen has neither rows nor fields. */
  shows?: string;
}
export type ScreenExamples = Record<string, ScreenExample>;

let table = new Map<string, () => Promise<ScreenModule>>();

/** Joins the areas' tables of contents. A name given twice is a mistake that would hide a screen. */
export function registerScreens(...tables: ScreenTable[]): void {
  const joined: typeof table = new Map();
  for (const screens of tables)
    for (const [name, load] of Object.entries(screens)) {
      if (joined.has(name)) throw new Error(`Screen ${name} is registered twice`);
      joined.set(name, load);
    }
  // Replaced as a whole: while one develops, each reload of a screen registers them anew.
  table = joined;
}

let fetchRest: (() => Promise<unknown>) | undefined;
let rest: Promise<unknown> | undefined;

/** The areas' tables grow with every screen and are of no use before the login: they come from here, later. */
export function registerScreenLoader(load: () => Promise<unknown>): void {
  fetchRest = load;
  rest = undefined;
}

/** Waits until every screen is known; the main menu does, so all that opens from it needn't. Rejects without a network. */
export async function waitForAllScreens(): Promise<void> {
  rest ??= fetchRest?.().catch(error => {
    rest = undefined;
    throw error;
  });
  await rest;
}

/** What areas have to ask once the main menu stands open after a login. */
export const tasksAfterLogin = new Observable<readonly (() => Promise<void>)[]>([]);

export const isRegistered = (name: string): boolean => table.has(name);
/** Servers know more screens than this build has: what leads to a missing one is left out of every menu. */
export const isScreenAvailable = ({ screen }: { screen?: string }): boolean =>
  !screen || isRegistered(screen);
export const registeredNames = (): string[] => [...table.keys()];

export async function loadScreen(name: string): Promise<ComponentType<any>> {
  const load = table.get(name);
  if (!load) throw new Error(`Screen ${name} is not registered`);
  const screen = await load();
  return typeof screen === 'object' && 'draw' in screen ? screen.draw : (screen as ComponentType<any>);
}

/** What stands behind a name, for engines that look up another area's definition. */
export const loadDefinition = (name: string): Promise<ScreenModule> | undefined => table.get(name)?.();
