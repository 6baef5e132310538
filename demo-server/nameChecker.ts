/**
 * Checks the names of fields in the app's definitions. Many rows and values are `any` to the compiler: a misspelt name reads as undefined,
 * and what is stored under it is lost. Definitions are therefore replaced by ones that note which names their functions read and set.
 */
import type { CallOutcome } from '@/core/webservice';
import { FormModel } from '@/framework/form/formModel';
import { valueName } from '@/framework/form/template';
import type { Row } from './core.ts';

const isRecord = (value: unknown): value is Row =>
  !!value && typeof value === 'object' && [Object.prototype, null].includes(Object.getPrototypeOf(value));

/** Parts of a definition that are drawn, or have no functions. */
const UNWATCHED_PARTS = ['components', 'controls', 'headers', 'footer', 'design', 'card'];
/** Parts whose functions return further parts of a definition. */
const PARTS_THAT_RETURN_PARTS = ['rowMenu', 'reports', 'addMenu', 'toolbar', 'record'];

/** Scope of names that only the app's own screens know: what one screen hands to another. */
export const HANDED_OVER = 'what is handed over';
/** Scope of names that were found in the source text, where nothing says whose they are. */
export const ANYWHERE = 'any other place';
export const SERVER_REPLIES = "the server's replies";

/** The original of each watched value. */
const originals = new WeakMap<object, Row>();
const originalOf = (value: any) => originals.get(value) ?? value;

/**
 * Compares the names that definitions read and set with those that exist. A name belongs to a scope, such as "Scf1101's
 * values".
 */
export class NameChecker {
  /** Names that exist, by scope. */
  private readonly existing = new Map<string, Set<string>>();
  private readonly used = new Map<string, [whose: string, name: string, at: string]>();
  /** The screens that share a function: not each of them has all that it reads. */
  private readonly screensOfFunction = new Map<string, Set<string>>();

  /** Notes names that exist in a scope. */
  addExisting(scope: string, names: Iterable<string>): void {
    const all = this.existing.get(scope) ?? new Set();
    this.existing.set(scope, all);
    for (const name of names) all.add(name);
  }

  /** Notes names that are used in a scope. `place` says where, for the report. */
  addUsed(scope: string, names: Iterable<string>, place: string): void {
    for (const name of names) this.used.set([scope, name, place].join('|'), [scope, name, place]);
  }

  /** Notes every name in a reply of the server as existing. */
  addReply(reply: unknown): void {
    if (Array.isArray(reply)) for (const one of reply) this.addReply(one);
    else if (isRecord(reply)) {
      this.addExisting(SERVER_REPLIES, Object.keys(reply));
      // A field of a template.
      if (typeof reply.fieldname === 'string') this.addExisting(SERVER_REPLIES, [valueName(reply.fieldname)]);
      for (const one of Object.values(reply)) this.addReply(one);
    }
  }

  /**
   * Returns a line for each name that is used and doesn't exist; [] if all do. `occursOnce` returns whether a name
   * occurs only once in the source.
   */
  describeMissing(occursOnce: (name: string) => boolean): string[] {
    const has = (whose: string, name: string) => this.existing.get(whose)?.has(name);
    const isThere = ([whose, name]: [string, string, string]) => {
      if (has(whose, name)) return true;
      if (whose === HANDED_OVER || whose === ANYWHERE) return has(SERVER_REPLIES, name) || !occursOnce(name);
      if ((this.screensOfFunction.get(whose)?.size ?? 0) > 1) return has(SERVER_REPLIES, name);
      // Names such as "$proje" and "__kur" are values that a form remembers or sends without having such a field.
      return /^(\$|__)/.test(name) && (has(whose, name.slice(1)) || !occursOnce(name));
    };
    return [...this.used.values()]
      .filter(one => !isThere(one))
      .map(([whose, name, at]) => `${at}: no "${name}" in ${whose.split('\n')[0]}`);
  }

  /** Returns a copy of a value that notes each name that is read of it and isn't there. */
  private watchReads<T>(given: T, scope: string, place: string): T {
    if (Array.isArray(given)) return given.map(one => this.watchReads(one, scope, place)) as T;
    const value = originalOf(given);
    if (!isRecord(value)) return value;
    const within = scope === HANDED_OVER ? HANDED_OVER : SERVER_REPLIES;
    const noted = new Proxy(value, {
      get: (target, name) => {
        if (typeof name === 'symbol' || name === 'then' || name === 'toJSON') return target[name as string];
        if (!(name in target)) this.addUsed(scope, [name], place);
        return this.watchReads(target[name], within, place);
      },
    });
    originals.set(noted, value);
    return noted as T;
  }

  /** Returns a form that notes which values, lines and parameters are read of it. */
  private watchForm(form: FormModel, place: string): FormModel {
    const { code } = form.def;
    const parts: Record<string, () => unknown> = {
      values: () => this.watchReads(form.values, `${code}'s values`, place),
      record: () => this.watchReads(form.record, `${code}'s record`, place),
      row: () => this.watchReads(form.row, HANDED_OVER, place),
      screenParams: () => this.watchReads(form.screenParams, HANDED_OVER, place),
      parentForm: () => form.parentForm && this.watchForm(form.parentForm, place),
      parameter: () => (key: string) => {
        this.addUsed('the company parameters', [key], place);
        return form.parameter(key);
      },
      lines: () => (tag: string) => {
        this.addUsed(`${code}'s tabs`, [tag], place);
        return this.watchReads(form.lines(tag), `${code}'s ${tag}`, place);
      },
    };
    return new Proxy(form, {
      get(target: any, name) {
        if (Object.hasOwn(parts, name)) return parts[name as string]!();
        return typeof target[name] === 'function' ? target[name].bind(target) : target[name];
      },
    });
  }

  /**
   * Returns what a function of a definition is given so that reads of it are noted. Recognizes forms, list contexts and
   * app services by their fields.
   */
  private watchArgument(given: unknown, scope: string, place: string): unknown {
    if (Array.isArray(given)) return given.map(one => this.watchArgument(one, scope, place));
    if (given instanceof FormModel) return this.watchForm(given, place);
    const value = originalOf(given);
    if (!isRecord(value)) return value;
    const watched = (of: string, ...names: string[]) =>
      Object.fromEntries(names.map(name => [name, this.watchReads(value[name], of, place)]));
    if ('callServer' in value && 'askUser' in value)
      return {
        ...value,
        callServer: async (...args: unknown[]) => {
          const outcome: CallOutcome = await value.callServer(...args);
          if (outcome.state !== 'done') return outcome;
          const result = this.watchReads(outcome.reply.result, SERVER_REPLIES, place);
          return { ...outcome, reply: { ...outcome.reply, result } };
        },
      };
    if ('screenParams' in value && 'optionValues' in value) {
      const { props, parameters, ...others } = value.screenParams;
      const tools = Object.entries(value).filter(([, one]) => typeof one === 'function');
      return {
        ...value,
        ...watched(HANDED_OVER, 'loadedData'),
        ...watched('the options', 'optionValues'),
        screenParams: {
          ...others,
          ...(this.watchReads({ props, parameters }, HANDED_OVER, place) as object),
        },
        // The list's own functions get the original values: they read more than definitions do.
        ...Object.fromEntries(
          tools.map(([name, run]) => [name, (...args: unknown[]) => run(...args.map(originalOf))]),
        ),
      };
    }
    if ('field' in value && 'by' in value) return { ...value, ...watched(SERVER_REPLIES, 'value', 'row') };
    if ('screenParams' in value && 'isCopy' in value)
      return { ...value, ...watched(HANDED_OVER, 'row', 'screenParams') };
    this.addExisting(scope, Object.keys(value));
    return this.watchReads(value, scope, place);
  }

  /** Notes the names that a rule sets, and returns its patch. */
  private checkPatch(
    { set = {}, lines = {}, newLineValues = {}, later, ...more }: Row,
    code: string,
    place: string,
  ): Row {
    this.addUsed(`${code}'s record`, Object.keys(set).map(valueName), place);
    this.addUsed(`${code}'s tabs`, Object.keys({ ...lines, ...newLineValues }), place);
    const line = (tag: string, values: Row | undefined) => {
      this.addUsed(`${code}'s ${tag}`, Object.keys(values ?? {}), place);
      return values;
    };
    for (const [tag, values] of Object.entries(newLineValues)) line(tag, values as Row);
    for (const change of Object.values(lines))
      if (Array.isArray(change)) this.addUsed(SERVER_REPLIES, change.flatMap(Object.keys), place);
    const noted = Object.entries<any>(lines).map(([tag, change]) => [
      tag,
      typeof change === 'function'
        ? (one: Row, i: number) => line(tag, change(this.watchReads(one, `${code}'s ${tag}`, place), i))
        : change,
    ]);
    return {
      ...more,
      set,
      newLineValues,
      lines: Object.fromEntries(noted),
      later: later?.then((patch?: Row) => patch && this.checkPatch(patch, code, place)),
    };
  }

  /** Notes the names in what a function of a definition returns, and returns it. */
  private checkResult(answer: any, code: string, path: string[], place: string, given: unknown): unknown {
    const [part, last] = [path[0]!, path.at(-1)!];
    if (PARTS_THAT_RETURN_PARTS.includes(last)) return this.watchDefinition(answer, code, path);
    // These are lines, for a new record or taken from another one.
    if (part === 'tabs' && Array.isArray(answer))
      this.addUsed(SERVER_REPLIES, answer.filter(isRecord).flatMap(Object.keys), place);
    if (!isRecord(answer)) return answer;
    if (part === 'rules') return this.checkPatch(answer, code, place);
    if (part === 'fieldStates') this.addUsed(`${code}'s fields`, Object.keys(answer).map(valueName), place);
    if (part === 'initialValues' || last === 'compute')
      this.addUsed(`${code}'s record`, Object.keys(answer), place);
    if (part === 'prepareBody') {
      const added = Object.keys(answer).filter(name => !(name in (given as Row)));
      this.addUsed(`${code}'s record`, added, place);
    }
    return answer;
  }

  /**
   * Returns a definition that behaves like the given one and notes the names that its functions read and set. `path`
   * leads to the part that is given.
   */
  watchDefinition(part: any, code: string, path: string[] = []): any {
    if (Array.isArray(part))
      return part.map((one, i) =>
        this.watchDefinition(one, code, [...path, String(one?.key ?? one?.linesField ?? one?.on ?? i)]),
      );
    if (typeof part === 'function') {
      const place = [code, ...path].join(' ');
      const scope = `its rows\n${part}`;
      const screens = this.screensOfFunction.get(scope) ?? new Set();
      this.screensOfFunction.set(scope, screens.add(code.replace('Functional', '')));
      return (...args: unknown[]) => {
        // `adaptPages` changes its pages in place, so it gets the original ones.
        const noted = args.map((one, i) =>
          path[0] === 'adaptPages' && !i ? one : this.watchArgument(one, scope, place),
        );
        const answer = part(...noted);
        return answer instanceof Promise
          ? answer.then(found => this.checkResult(found, code, path, place, args[0]))
          : this.checkResult(answer, code, path, place, args[0]);
      };
    }
    if (!isRecord(part)) return part;
    const noted = ([name, one]: [string, unknown]) =>
      UNWATCHED_PARTS.includes(name) ? [name, one] : [name, this.watchDefinition(one, code, [...path, name])];
    return Object.fromEntries(Object.entries(part).map(noted));
  }
}
