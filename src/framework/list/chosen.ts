import { data } from '@/core/data';
import { translate } from '@/core/translate';
import { storage } from '@/platform/storage';
import type { Memory } from './memory';
import { optionPart } from './request';
import {
  type Choice,
  type ListBody,
  type ListContext,
  type ListOption,
  NO_RESTRICTION,
  type RequestPart,
  resolve,
} from './types';

/** Key of the option for another period. */
const PERIOD = 'donem';

/** The options that all tabs of a list share. */
export interface SharedOptions {
  /** Options that hold for all tabs, and their values. */
  options?: ListOption[];
  chosen: Record<string, any>;
  /** What the server offered for an option when the options were last shown. */
  offered?: Map<ListOption, Choice[]>;
}

/** A list's options and what is chosen of each: by the list itself at first, then by the user. */
export class ChosenOptions {
  /** Values of the options that only this tab has. */
  private own: Record<string, any> = {};
  /** The values of all tabs' options that this tab has followed. */
  private followed: Record<string, any> = {};

  constructor(
    private readonly body: ListBody<any, any>,
    private readonly code: string,
    private readonly shared: SharedOptions,
    private readonly memory: Memory,
    private readonly context: () => ListContext,
    /** Period of the list that this one was opened from, until the user takes that back. */
    public openedFor: number | undefined,
    /** Called when another choice was made. */
    private readonly changed: () => void,
  ) {}

  /** Those of all tabs first. */
  get all(): ListOption[] {
    const common = this.shared.options ?? [];
    const own = this.body.options ?? [];
    return [...common, ...own.filter(option => !common.some(({ key }) => key === option.key))];
  }

  /** Gives those that have no value yet the one that the list starts with. `each` is called after every one. */
  async start(each: () => void): Promise<void> {
    for (const option of this.all)
      if (!(option.key in this.own || option.key in this.shared.chosen)) {
        this.take({ [option.key]: await this.startOf(option) });
        each();
      }
  }

  private async startOf(option: ListOption): Promise<unknown> {
    if (option.key === PERIOD && this.openedFor) return this.openedFor;
    if (this.remembers(option) && this.memory.chosen && option.key in this.memory.chosen)
      return this.memory.chosen[option.key];
    const kept = option.isRemembered ? await storage.get(this.keptKey(option)) : undefined;
    return kept ?? resolve(option.initialValue, this.context());
  }

  private remembers(option: ListOption): boolean {
    const { dialect, screenParams } = this.context();
    return dialect === 'functional' && screenParams.mode === 'list' && !option.requestPart;
  }
  private keptKey = (option: ListOption) => `list/${this.code}/${option.key}`;

  private take(values: Record<string, unknown>): void {
    const isCommon = (key: string) => Boolean(this.shared.options?.some(option => option.key === key));
    const entries = Object.entries(values);
    const common = entries.filter(([key]) => isCommon(key));
    if (common.length) this.shared.chosen = { ...this.shared.chosen, ...Object.fromEntries(common) };
    this.own = { ...this.own, ...Object.fromEntries(entries.filter(([key]) => !isCommon(key))) };
  }

  /** The values by key, also those that were chosen in another tab since. */
  follow(): Record<string, any> {
    this.followed = this.shared.chosen;
    return { ...this.own, ...this.followed };
  }

  /** Another tab has chosen since `follow`. */
  get isBehind(): boolean {
    return this.followed !== this.shared.chosen;
  }

  /** The values of the options' page, all at once: one load. */
  choose(values: Record<string, unknown>): void {
    this.take(values);
    const given = this.all.filter(({ key }) => key in values);
    const remembered = given.filter(option => this.remembers(option)).map(({ key }) => [key, values[key]]);
    this.memory.chosen = { ...this.memory.chosen, ...Object.fromEntries(remembered) };
    for (const option of given)
      if (option.isRemembered)
        storage.set(this.keptKey(option), String(values[option.key] ?? '')).catch(() => {});
    this.changed();
  }

  choicesOf = (option: ListOption): Choice[] =>
    this.shared.offered?.get(option) ?? resolve(option.choices, this.context()) ?? [];

  async readChoices(option: ListOption): Promise<Choice[]> {
    const choices = (await option.readChoices?.(this.context())) ?? [];
    this.shared.offered = new Map(this.shared.offered).set(option, choices);
    return choices;
  }

  /** The period of the rows where it isn't the session's. */
  get period(): number | undefined {
    const chosen = this.partsOf(() => true).findLast(part => part.fiscalPeriod !== undefined)?.fiscalPeriod;
    const period = chosen ?? this.openedFor;
    return period === 'all' || period === Number(data.donem_kodu) ? undefined : period;
  }

  /** What the options add to the request. */
  partsOf = (isWanted: (option: ListOption) => boolean): RequestPart[] =>
    this.all.filter(isWanted).map(option => this.partOf(option));

  private partOf(option: ListOption): RequestPart {
    const list = this.context();
    const value = list.optionValues[option.key];
    if (option.requestPart) return value === undefined ? {} : option.requestPart(value, list);
    return optionPart(option, value, this.choicesOf(option), list.dialect);
  }

  /** What the user has set to something else than the list starts with, and each switch that is on, whoever has switched it. */
  active(list: ListContext): { key: string; text: string; clear: () => void }[] {
    const startOf = (option?: ListOption) =>
      option?.control === 'switch' ? false : option && resolve(option.initialValue, list);
    const hasPeriod = !this.openedFor || this.all.some(({ key }) => key === PERIOD);
    const clear = () => {
      this.openedFor = undefined;
      this.changed();
    };
    const period = hasPeriod ? [] : [{ key: PERIOD, text: `Dönem: ${this.openedFor}`, clear }];
    const chosen = this.all.flatMap(option => {
      const value = list.optionValues[option.key];
      const start = startOf(option);
      if (!isChosen(value) || String(value) === String(start ?? '')) return [];
      const other = this.all.find(({ key }) => key === option.excludes);
      const values = { [option.key]: start, ...(other && { [other.key]: startOf(other) }) };
      const text = [option.title, saidAs(value, this.choicesOf(option))].filter(Boolean).join(': ');
      return [{ key: option.key, text, clear: () => this.choose(values) }];
    });
    return [...period, ...chosen];
  }

  /** What the list leaves out from its start, though it has a choice for all: in words, and the choices that let it in. */
  get presets(): { text: string; all: Record<string, unknown> } {
    const list = this.context();
    const hiding = this.all.flatMap(option => {
      const value = String(list.optionValues[option.key] ?? '');
      if (option.limitsAccess || !value || value !== String(resolve(option.initialValue, list) ?? ''))
        return [];
      if (value === 'true') return [{ text: translate._(option.title), key: option.key, all: false }];
      const choices = this.choicesOf(option);
      const all = choices.find(
        ([key]) => key !== value && (key === NO_RESTRICTION || String(key).split(',').includes(value)),
      );
      const text = `${translate._(option.title)}: ${translate._(saidAs(value, choices))}`;
      return all ? [{ text, key: option.key, all: all[0] }] : [];
    });
    return {
      text: hiding.map(({ text }) => text).join(', '),
      all: Object.fromEntries(hiding.map(({ key, all }) => [key, all])),
    };
  }
}

export const isChosen = (value: unknown): boolean =>
  Array.isArray(value)
    ? value.length > 0
    : value !== undefined && value !== null && value !== '' && value !== false;

/** A switch that is on says it by its name alone. */
function saidAs(value: unknown, choices: Choice[]): string {
  if (value === true) return '';
  const text = (one: unknown) => choices.find(([key]) => String(key) === String(one))?.[1];
  if (!Array.isArray(value)) return text(value) ?? String(value);
  return value.length === 1 && text(value[0]) ? text(value[0])! : String(value.length);
}
