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

/** Key of `fiscalPeriodOption`. */
const PERIOD_KEY = 'donem';

/** What all tabs of an open list know of its options. */
export interface SharedOptions {
  /** Options that apply to all tabs. */
  options?: ListOption[];
  /** The values of these options, by key. */
  optionValues: Record<string, any>;
  /** The choices that the server has returned, by option. */
  fetchedChoices?: Map<ListOption, Choice[]>;
}

/** The options of one list or tab, and what is chosen for each. */
export class OptionValues {
  /** Values of the options that only this tab has. */
  private tabValues: Record<string, any> = {};
  /** The common values as this tab has last read them. */
  private knownCommonValues: Record<string, any> = {};

  constructor(
    private readonly body: ListBody<any, any>,
    private readonly code: string,
    private readonly shared: SharedOptions,
    private readonly memory: ListMemory,
    private readonly context: () => ListContext,
    /** Fiscal period of the opening screen. Undefined once the user has removed it. */
    public openedForPeriod: number | undefined,
    /** Called after every choice. */
    private readonly onChange: () => void,
  ) {}

  /** All options, with those that apply to all tabs first. */
  get all(): ListOption[] {
    const common = this.shared.options ?? [];
    const own = this.body.options ?? [];
    return [...common, ...own.filter(option => !common.some(({ key }) => key === option.key))];
  }

  /**
   * Gives a value to each option that has none: the opening screen's fiscal period, what the user chose last time, if
   * that was kept, or the list's own. Calls `onEach` after each of them. Reads no rows, and asks the user nothing.
   */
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
    const stored = option.isRemembered ? await storage.get(this.storageKey(option)) : undefined;
    return stored ?? resolveValue(option.initialValue, this.context());
  }

  /** Whether the option's value is kept until the app closes, as functional lists do with simple filters. */
  private isKeptInMemory(option: ListOption): boolean {
    const { dialect, screenParams } = this.context();
    return dialect === 'functional' && screenParams.mode === 'list' && !option.requestPart;
  }
  /** Returns the name under which the option's value is stored on the device. */
  private storageKey = (option: ListOption) => `list/${this.code}/${option.key}`;

  /**
   * Sets values by key: for all tabs if the option applies to all, else for this one. Stores nothing and reads no rows.
   */
  private assign(values: Record<string, unknown>): void {
    const isCommon = (key: string) => Boolean(this.shared.options?.some(option => option.key === key));
    const entries = Object.entries(values);
    const common = entries.filter(([key]) => isCommon(key));
    if (common.length)
      this.shared.optionValues = { ...this.shared.optionValues, ...Object.fromEntries(common) };
    this.tabValues = { ...this.tabValues, ...Object.fromEntries(entries.filter(([key]) => !isCommon(key))) };
  }

  /**
   * Returns all values by key, with what was chosen in other tabs. From then on `isOutdated` is false until another tab
   * chooses again.
   */
  readValues(): Record<string, any> {
    this.knownCommonValues = this.shared.optionValues;
    return { ...this.tabValues, ...this.knownCommonValues };
  }

  /** Whether another tab has chosen something since `readValues`. */
  get isOutdated(): boolean {
    return this.knownCommonValues !== this.shared.optionValues;
  }

  /**
   * Sets what the user has chosen, by key, and makes the list read its rows again, without waiting for them. Other
   * options keep their values. Those with `isRemembered` are stored on the device.
   */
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

  /** Returns an option's choices: those that the server has returned, else its own. */
  choicesOf = (option: ListOption): Choice[] =>
    this.shared.fetchedChoices?.get(option) ?? resolveValue(option.choices, this.context()) ?? [];

  /** Asks the server for an option's choices, and keeps them for all tabs. */
  async fetchChoices(option: ListOption): Promise<Choice[]> {
    const choices = (await option.fetchChoices?.(this.context())) ?? [];
    this.shared.fetchedChoices = new Map(this.shared.fetchedChoices).set(option, choices);
    return choices;
  }

  /**
   * Returns the code of the fiscal period that the rows are from, as the user or the opening screen has chosen it.
   * Undefined if it is the user's present one, or if rows of all periods are listed.
   */
  get fiscalPeriod(): number | undefined {
    const chosen = this.requestParts(() => true).findLast(
      part => part.fiscalPeriod !== undefined,
    )?.fiscalPeriod;
    const period = chosen ?? this.openedForPeriod;
    return period === 'all' || period === Number(data.donem_kodu) ? undefined : period;
  }

  /** Returns what the wanted options add to the request. */
  requestParts = (isWanted: (option: ListOption) => boolean): RequestPart[] =>
    this.all.filter(isWanted).map(option => this.requestPartOf(option));

  /**
   * Returns what one option adds to the request, such as `{ filters: [['durum', '=', 'A']] }`; `{}` if it has no value.
   */
  private requestPartOf(option: ListOption): RequestPart {
    const list = this.context();
    const value = list.optionValues[option.key];
    if (option.requestPart) return value === undefined ? {} : option.requestPart(value, list);
    return defaultOptionPart(option, value, this.choicesOf(option), list.dialect);
  }

  /**
   * Returns what restricts the list other than at its start: options with another value, switches that are on, and the
   * opening screen's fiscal period. Each has a translated text, such as "Durum: Pasif". `clear` sets it back to its
   * start and reads the rows again.
   */
  activeRestrictions(list: ListContext): { key: string; text: string; clear: () => void }[] {
    const initialValueOf = (option?: ListOption) =>
      option?.control === 'switch' ? false : option && resolveValue(option.initialValue, list);
    const hasPeriod = !this.openedForPeriod || this.all.some(({ key }) => key === PERIOD_KEY);
    const clear = () => {
      this.openedForPeriod = undefined;
      this.onChange();
    };
    const period = hasPeriod
      ? []
      : [{ key: PERIOD_KEY, text: `${translate._('Dönem')}: ${this.openedForPeriod}`, clear }];
    const chosen = this.all.flatMap(option => {
      const value = list.optionValues[option.key];
      const initialValue = initialValueOf(option);
      if (!isChosen(value) || String(value) === String(initialValue ?? '')) return [];
      const other = this.all.find(({ key }) => key === option.clearsOption);
      const values = { [option.key]: initialValue, ...(other && { [other.key]: initialValueOf(other) }) };
      const text = [option.title, describeValue(value, this.choicesOf(option))]
        .filter(Boolean)
        .map(one => translate._(one))
        .join(': ');
      return [{ key: option.key, text, clear: () => this.setValues(values) }];
    });
    return [...period, ...chosen];
  }

  /**
   * Returns the options that still have their initial value and leave out rows by it, such as passive records. `text`
   * names them for the user: "Durum: Aktif", "" if there are none. To list these rows, too, give `valuesWithout` to
   * `setValues`. The user's branches are never among them.
   */
  get initialRestrictions(): { text: string; valuesWithout: Record<string, unknown> } {
    const list = this.context();
    const restricting = this.all.flatMap(option => {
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
      text: restricting.map(({ text }) => text).join(', '),
      valuesWithout: Object.fromEntries(restricting.map(({ key, all }) => [key, all])),
    };
  }
}

/** Whether an option's value is a choice: not empty, not `[]` and not false. */
export const isChosen = (value: unknown): boolean =>
  Array.isArray(value)
    ? value.length > 0
    : value !== undefined && value !== null && value !== '' && value !== false;

/**
 * Returns the choice's text, not translated, or the value itself if it isn't among the choices. For a list of values
 * their number, such as "3", but the text of a single one. "" for a switch that is on.
 */
function describeValue(value: unknown, choices: Choice[]): string {
  if (value === true) return '';
  const text = (one: unknown) => choices.find(([key]) => String(key) === String(one))?.[1];
  if (!Array.isArray(value)) return text(value) ?? String(value);
  return value.length === 1 && text(value[0]) ? text(value[0])! : String(value.length);
}
