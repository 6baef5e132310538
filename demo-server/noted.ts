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
const LEFT_OUT = ['components', 'controls', 'headers', 'footer', 'design', 'card'];
/** Functions that answer with further parts of a definition. */
const MAKERS = ['rowMenu', 'reports', 'addMenu', 'toolbar', 'record'];

/** Names that only the client's own screens know: what one hands over, another takes. */
export const HANDED = 'what is handed over';
/** For names that were read in the source, where nothing says whose they are. */
export const ANYWHERE = 'any other place';
export const SERVER = "the server's replies";

/** What stands behind a noted value. */
const plain = new WeakMap<object, Row>();
const plainOf = (value: any) => plain.get(value) ?? value;

export class Names {
  /** What there is, by whose it is. */
  private readonly known = new Map<string, Set<string>>();
  private readonly used = new Map<string, [whose: string, name: string, at: string]>();
  /** Which screens share a function: not each of them has all that it looks at. */
  private readonly sharing = new Map<string, Set<string>>();

  know(whose: string, names: Iterable<string>): void {
    const all = this.known.get(whose) ?? new Set();
    this.known.set(whose, all);
    for (const name of names) all.add(name);
  }

  use(whose: string, names: Iterable<string>, at: string): void {
    for (const name of names) this.used.set([whose, name, at].join('|'), [whose, name, at]);
  }

  /** Every name in what the server has answered. */
  learn(reply: unknown): void {
    if (Array.isArray(reply)) for (const one of reply) this.learn(one);
    else if (isRecord(reply)) {
      this.know(SERVER, Object.keys(reply));
      // Screen templates.
      if (typeof reply.fieldname === 'string') this.know(SERVER, [valueName(reply.fieldname)]);
      for (const one of Object.values(reply)) this.learn(one);
    }
  }

  /** What was used and isn't there. `isAlone`: the name stands nowhere else in the source. */
  missing(isAlone: (name: string) => boolean): string[] {
    const has = (whose: string, name: string) => this.known.get(whose)?.has(name);
    const isThere = ([whose, name]: [string, string, string]) => {
      if (has(whose, name)) return true;
      if (whose === HANDED || whose === ANYWHERE) return has(SERVER, name) || !isAlone(name);
      if ((this.sharing.get(whose)?.size ?? 0) > 1) return has(SERVER, name);
      // What a form remembers, mostly beside the field of that name, and what it tells the server besides.
      return /^(\$|__)/.test(name) && (has(whose, name.slice(1)) || !isAlone(name));
    };
    return [...this.used.values()]
      .filter(one => !isThere(one))
      .map(([whose, name, at]) => `${at}: no "${name}" in ${whose.split('\n')[0]}`);
  }

  /** Tells of each name that is read and isn't there. What stands within is a record of its own. */
  private watch<T>(given: T, whose: string, at: string): T {
    if (Array.isArray(given)) return given.map(one => this.watch(one, whose, at)) as T;
    const value = plainOf(given);
    if (!isRecord(value)) return value;
    const within = whose === HANDED ? HANDED : SERVER;
    const noted = new Proxy(value, {
      get: (target, name) => {
        if (typeof name === 'symbol' || name === 'then' || name === 'toJSON') return target[name as string];
        if (!(name in target)) this.use(whose, [name], at);
        return this.watch(target[name], within, at);
      },
    });
    plain.set(noted, value);
    return noted as T;
  }

  private form(form: FormModel, at: string): FormModel {
    const { code } = form.def;
    const parts: Record<string, () => unknown> = {
      values: () => this.watch(form.values, `${code}'s values`, at),
      record: () => this.watch(form.record, `${code}'s record`, at),
      row: () => this.watch(form.row, HANDED, at),
      screenParams: () => this.watch(form.screenParams, HANDED, at),
      parentForm: () => form.parentForm && this.form(form.parentForm, at),
      parameter: () => (key: string) => {
        this.use('the company parameters', [key], at);
        return form.parameter(key);
      },
      lines: () => (tag: string) => {
        this.use(`${code}'s tabs`, [tag], at);
        return this.watch(form.lines(tag), `${code}'s ${tag}`, at);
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
  private argument(given: unknown, whose: string, at: string): unknown {
    if (Array.isArray(given)) return given.map(one => this.argument(one, whose, at));
    if (given instanceof FormModel) return this.form(given, at);
    const value = plainOf(given);
    if (!isRecord(value)) return value;
    const watched = (of: string, ...names: string[]) =>
      Object.fromEntries(names.map(name => [name, this.watch(value[name], of, at)]));
    if ('callServer' in value && 'askUser' in value)
      return {
        ...value,
        callServer: async (...args: unknown[]) => {
          const outcome: CallOutcome = await value.callServer(...args);
          if (outcome.state !== 'done') return outcome;
          const result = this.watch(outcome.reply.result, SERVER, at);
          return { ...outcome, reply: { ...outcome.reply, result } };
        },
      };
    if ('screenParams' in value && 'optionValues' in value) {
      const { props, parameters, ...others } = value.screenParams;
      const tools = Object.entries(value).filter(([, one]) => typeof one === 'function');
      return {
        ...value,
        ...watched(HANDED, 'loaded'),
        ...watched('the options', 'optionValues'),
        screenParams: { ...others, ...(this.watch({ props, parameters }, HANDED, at) as object) },
        // The engine looks at more than a definition does.
        ...Object.fromEntries(
          tools.map(([name, run]) => [name, (...args: unknown[]) => run(...args.map(plainOf))]),
        ),
      };
    }
    if ('field' in value && 'by' in value) return { ...value, ...watched(SERVER, 'value', 'row') };
    if ('screenParams' in value && 'isCopy' in value)
      return { ...value, ...watched(HANDED, 'row', 'screenParams') };
    this.know(whose, Object.keys(value));
    return this.watch(value, whose, at);
  }

  /** What a rule answers. */
  private patch(
    { set = {}, lines = {}, newLineValues = {}, later, ...more }: Row,
    code: string,
    at: string,
  ): Row {
    this.use(`${code}'s record`, Object.keys(set).map(valueName), at);
    this.use(`${code}'s tabs`, Object.keys({ ...lines, ...newLineValues }), at);
    const line = (tag: string, values: Row | undefined) => {
      this.use(`${code}'s ${tag}`, Object.keys(values ?? {}), at);
      return values;
    };
    for (const [tag, values] of Object.entries(newLineValues)) line(tag, values as Row);
    for (const change of Object.values(lines))
      if (Array.isArray(change)) this.use(SERVER, change.flatMap(Object.keys), at);
    const noted = Object.entries<any>(lines).map(([tag, change]) => [
      tag,
      typeof change === 'function'
        ? (one: Row, i: number) => line(tag, change(this.watch(one, `${code}'s ${tag}`, at), i))
        : change,
    ]);
    return {
      ...more,
      set,
      newLineValues,
      lines: Object.fromEntries(noted),
      later: later?.then((patch?: Row) => patch && this.patch(patch, code, at)),
    };
  }

  private answer(answer: any, code: string, way: string[], at: string, given: unknown): unknown {
    const [part, last] = [way[0]!, way.at(-1)!];
    if (MAKERS.includes(last)) return this.note(answer, code, way);
    // Lines that a tab starts with, or takes from elsewhere.
    if (part === 'tabs' && Array.isArray(answer))
      this.use(SERVER, answer.filter(isRecord).flatMap(Object.keys), at);
    if (!isRecord(answer)) return answer;
    if (part === 'rules') return this.patch(answer, code, at);
    if (part === 'fieldStates') this.use(`${code}'s fields`, Object.keys(answer).map(valueName), at);
    if (part === 'initialValues' || last === 'compute') this.use(`${code}'s record`, Object.keys(answer), at);
    if (part === 'prepareBody') {
      const added = Object.keys(answer).filter(name => !(name in (given as Row)));
      this.use(`${code}'s record`, added, at);
    }
    return answer;
  }

  /** The same definition, noted. `way` leads to a part of it. */
  note(part: any, code: string, way: string[] = []): any {
    if (Array.isArray(part))
      return part.map((one, i) =>
        this.note(one, code, [...way, String(one?.key ?? one?.linesField ?? one?.on ?? i)]),
      );
    if (typeof part === 'function') {
      const at = [code, ...way].join(' ');
      const whose = `its rows\n${part}`;
      const screens = this.sharing.get(whose) ?? new Set();
      this.sharing.set(whose, screens.add(code.replace('Functional', '')));
      return (...args: unknown[]) => {
        // Pages are changed in place.
        const noted = args.map((one, i) =>
          way[0] === 'adaptPages' && !i ? one : this.argument(one, whose, at),
        );
        const answer = part(...noted);
        return answer instanceof Promise
          ? answer.then(found => this.answer(found, code, way, at, args[0]))
          : this.answer(answer, code, way, at, args[0]);
      };
    }
    if (!isRecord(part)) return part;
    const noted = ([name, one]: [string, unknown]) =>
      LEFT_OUT.includes(name) ? [name, one] : [name, this.note(one, code, [...way, name])];
    return Object.fromEntries(Object.entries(part).map(noted));
  }
}
