import { data } from '@/core/data';
import { translate } from '@/core/translate';
import { storage } from '@/platform/storage';
import type { ListMemory } from './listMemory';
import { defaultOptionPart } from './listRequest';
import {
  type Choice,
  type ListBody,
  type ListContext,
  type ListOption,
  NO_RESTRICTION,
  type RequestPart,
  resolveValue,
} from './types';

/** Key of the option for another period. */
const PERIOD_KEY = 'donem';

/** The options that all tabs of a list share. */
export interface SharedOptions {
  /** Options that hold for all tabs, and their values. */
  options?: ListOption[];
  optionValues: Record<string, any>;
  /** What the server offered for an option when the options were last shown. */
  fetchedChoices?: Map<ListOption, Choice[]>;
}

/** A list's options and what is chosen of each: by the list itself at first, then by the user. */
export class OptionValues {
  /** Values of the options that only this tab has. */
  private tabValues: Record<string, any> = {};
  /** The values of all tabs' options that this tab has followed. */
  private knownCommonValues: Record<string, any> = {};

  constructor(
    private readonly body: ListBody<any, any>,
    private readonly code: string,
    private readonly shared: SharedOptions,
    private readonly memory: ListMemory,
    private readonly context: () => ListContext,
    /** Period of the list that this one was opened from, until the user takes that back. */
    public openedForPeriod: number | undefined,
    /** Called when another choice was made. */
    private readonly onChange: () => void,
  ) {}

  /** Those of all tabs first. */
  get all(): ListOption[] {
    const common = this.shared.options ?? [];
    const own = this.body.options ?? [];
    return [...common, ...own.filter(option => !common.some(({ key }) => key === option.key))];
  }

  /** Gives those that have no value yet the one that the list starts with. `each` is called after every one. */
  async setInitialValues(onEach: () => void): Promise<void> {
    for (const option of this.all)
      if (!(option.key in this.tabValues || option.key in this.shared.optionValues)) {
        this.assign({ [option.key]: await this.initialValueOf(option) });
        onEach();
      }
  }

  private async initialValueOf(option: ListOption): Promise<unknown> {
    if (option.key === PERIOD_KEY && this.openedForPeriod) return this.openedForPeriod;
    if (this.isKeptInMemory(option) && this.memory.optionValues && option.key in this.memory.optionValues)
      return this.memory.optionValues[option.key];
    const kept = option.isRemembered ? await storage.get(this.storageKey(option)) : undefined;
    return kept ?? resolveValue(option.initialValue, this.context());
  }

  private isKeptInMemory(option: ListOption): boolean {
    const { dialect, screenParams } = this.context();
    return dialect === 'functional' && screenParams.mode === 'list' && !option.requestPart;
  }
  private storageKey = (option: ListOption) => `list/${this.code}/${option.key}`;

  private assign(values: Record<string, unknown>): void {
    const isCommon = (key: string) => Boolean(this.shared.options?.some(option => option.key === key));
    const entries = Object.entries(values);
    const common = entries.filter(([key]) => isCommon(key));
    if (common.length)
      this.shared.optionValues = { ...this.shared.optionValues, ...Object.fromEntries(common) };
    this.tabValues = { ...this.tabValues, ...Object.fromEntries(entries.filter(([key]) => !isCommon(key))) };
  }

  /** The values by key, also those that were chosen in another tab since. */
  readValues(): Record<string, any> {
    this.knownCommonValues = this.shared.optionValues;
    return { ...this.tabValues, ...this.knownCommonValues };
  }

  /** Another tab has chosen since `follow`. */
  get isOutdated(): boolean {
    return this.knownCommonValues !== this.shared.optionValues;
  }

  /** The values of the options' page, all at once: one load. */
  setValues(values: Record<string, unknown>): void {
    this.assign(values);
    const given = this.all.filter(({ key }) => key in values);
    const remembered = given
      .filter(option => this.isKeptInMemory(option))
      .map(({ key }) => [key, values[key]]);
    this.memory.optionValues = { ...this.memory.optionValues, ...Object.fromEntries(remembered) };
    for (const option of given)
      if (option.isRemembered)
        storage.set(this.storageKey(option), String(values[option.key] ?? '')).catch(() => {});
    this.onChange();
  }

  choicesOf = (option: ListOption): Choice[] =>
    this.shared.fetchedChoices?.get(option) ?? resolveValue(option.choices, this.context()) ?? [];

  async fetchChoices(option: ListOption): Promise<Choice[]> {
    const choices = (await option.fetchChoices?.(this.context())) ?? [];
    this.shared.fetchedChoices = new Map(this.shared.fetchedChoices).set(option, choices);
    return choices;
  }

  /** The period of the rows where it isn't the session's. */
  get fiscalPeriod(): number | undefined {
    const chosen = this.requestParts(() => true).findLast(
      part => part.fiscalPeriod !== undefined,
    )?.fiscalPeriod;
    const period = chosen ?? this.openedForPeriod;
    return period === 'all' || period === Number(data.donem_kodu) ? undefined : period;
  }

  /** What the options add to the request. */
  requestParts = (isWanted: (option: ListOption) => boolean): RequestPart[] =>
    this.all.filter(isWanted).map(option => this.requestPartOf(option));

  private requestPartOf(option: ListOption): RequestPart {
    const list = this.context();
    const value = list.optionValues[option.key];
    if (option.requestPart) return value === undefined ? {} : option.requestPart(value, list);
    return defaultOptionPart(option, value, this.choicesOf(option), list.dialect);
  }

  /** What the user has set to something else than the list starts with, and each switch that is on, whoever has switched it. */
  activeRestrictions(list: ListContext): { key: string; text: string; clear: () => void }[] {
    const startOf = (option?: ListOption) =>
      option?.control === 'switch' ? false : option && resolveValue(option.initialValue, list);
    const hasPeriod = !this.openedForPeriod || this.all.some(({ key }) => key === PERIOD_KEY);
    const clear = () => {
      this.openedForPeriod = undefined;
      this.onChange();
    };
    const period = hasPeriod ? [] : [{ key: PERIOD_KEY, text: `Dönem: ${this.openedForPeriod}`, clear }];
    const chosen = this.all.flatMap(option => {
      const value = list.optionValues[option.key];
      const start = startOf(option);
      if (!isChosen(value) || String(value) === String(start ?? '')) return [];
      const other = this.all.find(({ key }) => key === option.clearsOption);
      const values = { [option.key]: start, ...(other && { [other.key]: startOf(other) }) };
      const text = [option.title, describeValue(value, this.choicesOf(option))].filter(Boolean).join(': ');
      return [{ key: option.key, text, clear: () => this.setValues(values) }];
    });
    return [...period, ...chosen];
  }

  /** What the list leaves out from its start, though it has a choice for all: in words, and the choices that let it in. */
  get initialRestrictions(): { text: string; valuesWithout: Record<string, unknown> } {
    const list = this.context();
    const hiding = this.all.flatMap(option => {
      const value = String(list.optionValues[option.key] ?? '');
      if (option.limitsAccess || !value || value !== String(resolveValue(option.initialValue, list) ?? ''))
        return [];
      if (value === 'true') return [{ text: translate._(option.title), key: option.key, all: false }];
      const choices = this.choicesOf(option);
      const all = choices.find(
        ([key]) => key !== value && (key === NO_RESTRICTION || String(key).split(',').includes(value)),
      );
      const text = `${translate._(option.title)}: ${translate._(describeValue(value, choices))}`;
      return all ? [{ text, key: option.key, all: all[0] }] : [];
    });
    return {
      text: hiding.map(({ text }) => text).join(', '),
      valuesWithout: Object.fromEntries(hiding.map(({ key, all }) => [key, all])),
    };
  }
}

export const isChosen = (value: unknown): boolean =>
  Array.isArray(value)
    ? value.length > 0
    : value !== undefined && value !== null && value !== '' && value !== false;

/** A switch that is on says it by its name alone. */
function describeValue(value: unknown, choices: Choice[]): string {
  if (value === true) return '';
  const text = (one: unknown) => choices.find(([key]) => String(key) === String(one))?.[1];
  if (!Array.isArray(value)) return text(value) ?? String(value);
  return value.length === 1 && text(value[0]) ? text(value[0])! : String(value.length);
}
