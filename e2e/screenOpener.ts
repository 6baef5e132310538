/**
 * Opens any screen of the app with a fitting record of the demo company: in a browser (screens.spec.ts) and on a
 * simulated phone (scripts/phone). How follows from the screen's definition: a list as from the menu, a form with the
 * first row of its list, a line form from the form that uses it. Where that isn't enough, the area's examples.ts says
 * how.
 */
import { globSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { ScreenExample, ScreenExamples } from '@/core/screenRegistry.ts';
import type { DemoServer } from './app.ts';

/** A step on the way to a screen: a button or tab to press, a text to hold, or a code to type. */
export type Step = NonNullable<ScreenExample['steps']>[number];

/** What the running app knows of a screen. */
export interface ScreenInfo {
  /** 'line': a form for one line of another form. 'other': neither list nor form. */
  kind: 'list' | 'form' | 'line' | 'other';
  /** A form's table on the server, such as 'scf_carikart'. */
  api?: string;
  /** The name under which the server describes a form's fields. */
  template?: string;
  tabs: { linesField: string; lineForm?: string }[];
}

/** Login, choice of company and a spinner: they can't be opened by themselves. */
const SKIPPED_SCREENS = ['Sis2102', 'Sis2101', 'NuvSpinnerWithoutModal'];
const source = join(import.meta.dirname, '..', 'src');

/** The codes of all screens in the areas' screens.ts, so that new screens are included by themselves. */
export const screensByArea = globSync('**/screens.ts', { cwd: source })
  .filter(file => file.includes('/'))
  .map(file => ({
    area: dirname(file),
    names: [...readFileSync(join(source, file), 'utf8').matchAll(/^ +(\w+): \(\) =>/gm)]
      .map(([, name]) => name!)
      .filter(name => !SKIPPED_SCREENS.includes(name)),
  }));

/** Returns how screens are opened, from all areas' examples.ts. */
export async function readExamples(): Promise<ScreenExamples> {
  const files = globSync('**/examples.ts', { cwd: source });
  const modules = await Promise.all(files.map(file => import(pathToFileURL(join(source, file)).href)));
  return Object.assign({}, ...modules.map(module => module.examples));
}

/** Runs inside the app (`page.evaluate`). Returns what it knows of these screens, by their code. */
export async function describeScreens(names: string[]): Promise<Record<string, ScreenInfo>> {
  const known = await Promise.all(
    names.map(async name => {
      const { def, line } = (await (globalThis as any).definitionOf(name)) ?? {};
      const kind = def?.method ? 'list' : def?.template ? 'form' : line ? 'line' : 'other';
      const read = def?.api?.read ?? def?.api;
      const api = typeof read === 'string' ? read.replace(/_getir$/, '') : undefined;
      const tabs: ScreenInfo['tabs'] = ((def?.method ? [] : (def ?? line)?.tabs) ?? []).map(
        ({ linesField, lineForm }: any) => ({ linesField, lineForm }),
      );
      return [name, { kind, api, template: def?.template?.[0], tabs }];
    }),
  );
  return Object.fromEntries(known);
}

/** Opens screens. Subclasses say how a browser or a phone does the single steps. */
export abstract class ScreenOpener {
  readonly server: DemoServer;
  readonly examples: ScreenExamples;
  /** What `describeScreens` has returned. Set it before `open`. */
  screenInfo: Record<string, ScreenInfo> = {};
  /** The login for `callServer`: see `logInToServer`. */
  sessionId = '';

  constructor(server: DemoServer, examples: ScreenExamples) {
    this.server = server;
    this.examples = examples;
  }

  /** Opens a screen with these props, without the menu. */
  protected abstract showScreen(name: string, props: object): Promise<void>;
  protected abstract doStep(step: Step): Promise<void>;
  /** Waits until no call is under way, no progress is shown, and this screen is on top. Throws after 10 seconds. */
  protected abstract waitUntilSettled(name?: string): Promise<void>;

  /** Logs this user in to the server, for the calls of `callServer`. The app's own login isn't concerned. */
  logInToServer(user: string): void {
    const login = { username: user, password: user, params: { twoFactorCode: '123456' } };
    this.sessionId = String(this.server.answerCall('login', login).msg);
  }

  /** Calls the demo server past the app. Returns the answer's `result`. */
  callServer = (method: string, args: object = {}): any => {
    const call = { session_id: this.sessionId, firma_kodu: 1, donem_kodu: 2, ...args };
    return this.server.answerCall(method, call).result;
  };

  private fetchFirstRow(table: string, isWanted: ScreenExample['where'] = () => true) {
    const row = this.callServer(`${table}_listele`, { filters: '', params: { __tumdonemler: true } })?.find(
      isWanted,
    );
    if (!row) throw new Error(`${table} has no row to open: say in examples.ts how this is opened`);
    return row;
  }

  /** Returns the form that uses this line form, and the server's description of the page on which its lines are. */
  private findOwnerForm(name: string): { from: string; page: any } {
    for (const [from, { tabs }] of Object.entries(this.screenInfo))
      for (const { linesField, lineForm } of tabs)
        if (lineForm === name)
          return { from, page: this.fetchPages(from).find((page: any) => page.tagname === linesField) };
    throw new Error('no form names this line form: say in examples.ts how it is opened');
  }
  private fetchPages(name: string): any[] {
    const { template } = this.screenInfo[name]!;
    if (!template) return this.findOwnerForm(name).page?.subpages ?? [];
    return this.callServer('sis_dinamik_ekran_getir', { screen_name: template, params: {} }) ?? [];
  }
  private findWayTo(name: string): Pick<ScreenExample, 'from' | 'steps'> {
    const { from, page } = this.findOwnerForm(name);
    return { from, steps: [page?.pagename ?? 'its page', 'YENİ EKLE'] };
  }

  /**
   * Opens a screen with the props and steps that it needs, and waits until it is settled. `isNew` opens a form for a
   * new record, not with its list's first row. Throws if no row or way is found.
   */
  async open(name: string, isNew = false): Promise<void> {
    const { kind, api } = this.screenInfo[name] ?? { kind: 'other' };
    const example = {
      ...(kind === 'line' && !this.examples[name]?.from && this.findWayTo(name)),
      ...this.examples[name],
    };
    if (example.from) {
      await this.open(example.from, true);
      for (const step of example.steps ?? []) await this.doStep(step);
      return this.waitUntilSettled(name);
    }
    const table = example.row ?? (kind === 'form' && !isNew ? api : undefined);
    const data = table && this.fetchFirstRow(table, example.where);
    const props = {
      screenName: name,
      templateType: name.toLowerCase().replace('functional', ''),
      mod: data ? 'Modify' : 'New',
      pageType: 'Normal',
      title: name,
      parameters: {},
      isAuthChange: true,
      ...(data && { data }),
      ...(typeof example.props === 'function' ? example.props(data) : example.props),
    };
    await this.showScreen(name, props);
    await this.waitUntilSettled(name);
  }
}
