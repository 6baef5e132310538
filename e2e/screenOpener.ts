/**
 * How every registered screen is opened, in a browser and on a phone's stand-in. It follows from its declaration: a list as
 * from the menu, a form with the first row of its list, a line form from the form that names it. What doesn't follow
 * stands in the area's examples.ts.
 */
import { globSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { ScreenExample, ScreenExamples } from '@/core/screenRegistry.ts';
import type { DemoServer } from './app.ts';

export type Step = NonNullable<ScreenExample['steps']>[number];

/** What a screen is, as the running app knows it. */
export interface ScreenInfo {
  kind: 'list' | 'form' | 'line' | 'own';
  api?: string;
  template?: string;
  tabs: { linesField: string; lineForm?: string }[];
}

/** The way into the session, walked by every test that logs in, and a part that other screens place. */
const SKIPPED_SCREENS = ['Sis2102', 'Sis2101', 'NuvSpinnerWithoutModal'];
const source = join(import.meta.dirname, '..', 'src');

// The areas' tables of contents say what there is: screens that are added later are taken in by themselves, and
// one that isn't joined to the app doesn't come up.
export const screensByArea = globSync('**/screens.ts', { cwd: source })
  .filter(file => file.includes('/'))
  .map(file => ({
    area: dirname(file),
    names: [...readFileSync(join(source, file), 'utf8').matchAll(/^ +(\w+): \(\) =>/gm)]
      .map(([, name]) => name!)
      .filter(name => !SKIPPED_SCREENS.includes(name)),
  }));

export async function readExamples(): Promise<ScreenExamples> {
  const files = globSync('**/examples.ts', { cwd: source });
  const modules = await Promise.all(files.map(file => import(pathToFileURL(join(source, file)).href)));
  return Object.assign({}, ...modules.map(module => module.examples));
}

/** Runs inside the app. */
export async function describeScreens(names: string[]): Promise<Record<string, ScreenInfo>> {
  const known = await Promise.all(
    names.map(async name => {
      const { def, line } = (await (globalThis as any).definitionOf(name)) ?? {};
      const kind = def?.method ? 'list' : def?.template ? 'form' : line ? 'line' : 'own';
      const read = def?.api?.read ?? def?.api;
      const api = typeof read === 'string' ? read.replace(/_getir$/, '') : undefined;
      const tabs = ((def?.method ? [] : (def ?? line)?.tabs) ?? []).map(({ linesField, lineForm }: any) => ({
        tag: linesField,
        form: lineForm,
      }));
      return [name, { kind, api, template: def?.template?.[0], tabs }];
    }),
  );
  return Object.fromEntries(known);
}

export abstract class ScreenOpener {
  readonly server: DemoServer;
  readonly examples: ScreenExamples;
  screenInfo: Record<string, ScreenInfo> = {};
  sessionId = '';

  constructor(server: DemoServer, examples: ScreenExamples) {
    this.server = server;
    this.examples = examples;
  }

  /** Without the way through the menu. */
  protected abstract showScreen(name: string, props: object): Promise<void>;
  protected abstract doStep(step: Step): Promise<void>;
  /** Nothing is on its way any more, nobody in sight is waiting, and this screen is on top. */
  protected abstract waitUntilSettled(name?: string): Promise<void>;

  /** Whose questions to the server follow. */
  logInToServer(user: string): void {
    const login = { username: user, password: user, params: { twoFactorCode: '123456' } };
    this.sessionId = String(this.server.answerCall('login', login).msg);
  }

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

  /** The form that names a line form, and the server's page for it. */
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

  async open(name: string, isNew = false): Promise<void> {
    const { kind, api } = this.screenInfo[name] ?? { kind: 'own' };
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
