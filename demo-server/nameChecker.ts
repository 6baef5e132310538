/**
 * Definitions whose functions tell which names they read and set. To the compiler rows, records and values are `any`:
 * a misspelt name reads as "nothing there", and what is set under it goes nowhere.
 */
import type { CallOutcome } from '@/core/webservice';
import { FormModel } from '@/framework/form/formModel';
import { valueName } from '@/framework/form/template';
import type { Row } from './core.ts';

const isRecord = (value: unknown): value is Row =>
  !!value && typeof value === 'object' && [Object.prototype, null].includes(Object.getPrototypeOf(value));

/** What is drawn, and what has no functions. */
const UNWATCHED_PARTS = ['components', 'controls', 'headers', 'footer', 'design', 'card'];
/** Functions that answer with further parts of a definition. */
const PARTS_THAT_RETURN_PARTS = ['rowMenu', 'reports', 'addMenu', 'toolbar', 'record'];

/** Names that only the client's own screens know: what one hands over, another takes. */
export const HANDED_OVER = 'what is handed over';
/** For names that were read in the source, where nothing says whose they are. */
export const ANYWHERE = 'any other place';
export const SERVER_REPLIES = "the server's replies";

/** What stands behind a noted value. */
const originals = new WeakMap<object, Row>();
const originalOf = (value: any) => originals.get(value) ?? value;

export class NameChecker {
  /** What there is, by whose it is. */
  private readonly existing = new Map<string, Set<string>>();
  private readonly used = new Map<string, [whose: string, name: string, at: string]>();
  /** Which screens share a function: not each of them has all that it looks at. */
  private readonly screensOfFunction = new Map<string, Set<string>>();

  addExisting(scope: string, names: Iterable<string>): void {
    const all = this.existing.get(scope) ?? new Set();
    this.existing.set(scope, all);
    for (const name of names) all.add(name);
  }

  addUsed(scope: string, names: Iterable<string>, place: string): void {
    for (const name of names) this.used.set([scope, name, place].join('|'), [scope, name, place]);
  }

  /** Every name in what the server has answered. */
  addReply(reply: unknown): void {
    if (Array.isArray(reply)) for (const one of reply) this.addReply(one);
    else if (isRecord(reply)) {
      this.addExisting(SERVER_REPLIES, Object.keys(reply));
      // Screen templates.
      if (typeof reply.fieldname === 'string') this.addExisting(SERVER_REPLIES, [valueName(reply.fieldname)]);
      for (const one of Object.values(reply)) this.addReply(one);
    }
  }

  /** What was used and isn't there. `isAlone`: the name stands nowhere else in the source. */
  describeMissing(occursOnce: (name: string) => boolean): string[] {
    const has = (whose: string, name: string) => this.existing.get(whose)?.has(name);
    const isThere = ([whose, name]: [string, string, string]) => {
      if (has(whose, name)) return true;
      if (whose === HANDED_OVER || whose === ANYWHERE) return has(SERVER_REPLIES, name) || !occursOnce(name);
      if ((this.screensOfFunction.get(whose)?.size ?? 0) > 1) return has(SERVER_REPLIES, name);
      // What a form remembers, mostly beside the field of that name, and what it tells the server besides.
      return /^(\$|__)/.test(name) && (has(whose, name.slice(1)) || !occursOnce(name));
    };
    return [...this.used.values()]
      .filter(one => !isThere(one))
      .map(([whose, name, at]) => `${at}: no "${name}" in ${whose.split('\n')[0]}`);
  }

  /** Tells of each name that is read and isn't there. What stands within is a record of its own. */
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

  /** What a function of a definition is given, by what it looks like. */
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
        ...watched(HANDED_OVER, 'loaded'),
        ...watched('the options', 'optionValues'),
        screenParams: {
          ...others,
          ...(this.watchReads({ props, parameters }, HANDED_OVER, place) as object),
        },
        // The engine looks at more than a definition does.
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

  /** What a rule answers. */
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

  private checkResult(answer: any, code: string, path: string[], place: string, given: unknown): unknown {
    const [part, last] = [path[0]!, path.at(-1)!];
    if (PARTS_THAT_RETURN_PARTS.includes(last)) return this.watchDefinition(answer, code, path);
    // Lines that a tab starts with, or takes from elsewhere.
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

  /** The same definition, noted. `way` leads to a part of it. */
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
        // Pages are changed in place.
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
