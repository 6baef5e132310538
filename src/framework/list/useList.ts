import { useEffect, useEffectEvent, useState } from 'react';
import type { ListFilterEntry } from '@/core/data';
import { navigation, useOnReappear } from '@/core/navigation';
import { useOnNewDay } from '@/core/newDay';
import { Observable, useObservable } from '@/core/observable';
import { useOnAppResume } from '@/core/polling';
import { hasRight, type Right } from '@/core/rights';
import { savedChanges } from '@/core/savedChanges';
import { isRegistered, loadDefinition } from '@/core/screenRegistry';
import { layers } from '@/ui/dialogs/layers';
import { ListModel } from './listModel';
import type { ListState, OpenedList } from './listState';
import { recordFormOf, viewOnlyForm } from './openRecord';
import { connectToScreen } from './rowActions';
import { designAction, viewOnTap } from './standardActions';
import {
  type Condition,
  type Dialect,
  type ListContext,
  type ListDefinition,
  type ListParams,
  type ListTab,
  NO_RESTRICTION,
  type RequestPart,
  resolveValue,
} from './types';

/** Returns a filter entry of the opening screen as a condition; its operator is "" if it has none. */
const toCondition = ({ field, operator, value, ...extra }: ListFilterEntry): Condition => [
  field,
  operator ?? '',
  value,
  extra,
];
/** Returns the filter entries among the values; one alone may stand without a list. */
const toFilterEntries = (value: any): ListFilterEntry[] => [value].flat().filter(entry => entry?.field);
/** Whether the value is an object with parameters, and no filter entry. */
const isPlainObject = (value: any): boolean =>
  !!value && typeof value === 'object' && !Array.isArray(value) && !value.field;

/**
 * Returns how a list was opened, from the properties of its screen: to open records, or to pick one or several rows,
 * and with which conditions. Without such properties it is an ordinary list. Opening screens use different names for
 * the same property; all are understood.
 */
export function parseScreenParams(props: Record<string, any>): ListParams {
  const { pageType, defaultParam } = props;
  const fills = props.isVaryantAddScreen || props.isBarcodeAddScreen;
  const many = props.isMultiLookup || pageType === 'MLOOKUP' || fills;
  const single = props.isLookup || pageType === 'LOOKUP';
  const chosen = props.widgetData;
  return {
    mode: many ? 'pickMany' : single ? 'pick' : 'list',
    requestPart: {
      filters: [props.listFilter, props.filterScreenParameter, defaultParam]
        .flatMap(toFilterEntries)
        .map(toCondition),
      sorts: props.newest ? [{ field: '_cdate', sorttype: 'DESC' }] : props.listSort,
      params: {
        ...(isPlainObject(defaultParam) && defaultParam),
        ...props.paramsDefault,
        ...props.params,
      },
    },
    fiscalPeriod: props.donem_kodu,
    searchText: String(props.searchTextFromLookup ?? props.lookupSearch ?? ''),
    newestFirstWith: props.newest,
    selectedRows: Array.isArray(chosen) ? chosen : [],
    sharedSelection: props.rows,
    newRecordParameters: props.newParameters,
    parameters: props.optional_parameters ?? props.parameters,
    props,
  };
}

/** Returns the right to a tab: its own, or the one that is named after its list's code. */
const listRightOf = (tab: ListTab): Right =>
  tab.rights?.list ?? `${tab.listScreen!.slice(0, 3)}.${tab.listScreen}.00`.toLowerCase();

/**
 * Returns the tabs that are shown: the user has the right to them, the app has their screen, and their `isShown`
 * agrees. If there are none, returns the first one, which then shows that he has no right.
 */
export function allowedTabs(tabs: ListTab[], params: ListParams): ListTab[] {
  const seen = tabs.filter(
    tab =>
      (!tab.listScreen || isRegistered(tab.listScreen)) &&
      (!(tab.listScreen || tab.rights) || hasRight(listRightOf(tab))) &&
      tab.isShown?.(params) !== false,
  );
  return seen.length ? seen : tabs.slice(0, 1);
}

/**
 * Returns a `baseRequest` that joins the given ones: all their conditions have to hold. Of several sorts or fiscal
 * periods, and of members with the same name in `params`, the last one counts.
 */
const mergeBaseRequests =
  (...bases: ListDefinition['baseRequest'][]) =>
  (list: ListContext): RequestPart => {
    const parts = bases.map(base => resolveValue(base, list) ?? {});
    return {
      ...Object.assign({}, ...parts),
      filters: parts.flatMap(part => part.filters ?? []),
      searchTrees: parts.flatMap(part => part.searchTrees ?? []),
      params: Object.assign({}, ...parts.map(part => part.params)),
    };
  };

/**
 * Returns the complete definition of a tab; asks the server nothing. If the tab shows another list, takes that list's
 * definition with the tab's changes: it lists passive and finished records, too, and they can only be viewed. Throws if
 * the app has no such list.
 */
export async function loadTabDefinition(
  def: ListDefinition<any, any>,
  { listScreen, isShown, ...tab }: ListTab,
): Promise<ListDefinition<any, any>> {
  // The options of a list with tabs belong to all tabs (`SharedOptions`), not to one.
  if (!listScreen) return { ...def, options: undefined, ...tab };
  const other = ((await loadDefinition(listScreen)) as { def?: ListDefinition<any, any> } | undefined)?.def;
  if (!other) throw new Error(`${listScreen} is no declared list`);
  return {
    ...other,
    options: other.options?.map(option =>
      option.key === 'durum' ? { ...option, initialValue: NO_RESTRICTION } : option,
    ),
    storageName: def.code + other.code,
    rowMenu: [designAction],
    reports: undefined,
    remove: undefined,
    addMenu: def.addMenu ?? [],
    addButton: def.addButton,
    headers: def.headers,
    tapAction: viewOnTap,
    record:
      other.record &&
      ((row, list) => {
        const record = recordFormOf(other, row, list);
        return record && viewOnlyForm(record);
      }),
    ...tab,
    rights: { list: listRightOf({ listScreen, ...tab }), view: other.rights.view },
    baseRequest: mergeBaseRequests(other.baseRequest, tab.baseRequest ?? def.baseRequest),
  };
}

/** Stands for the state until the tab's list is there. */
const NO_STATE = new Observable(undefined);

/**
 * Returns the logic of an open list with its tabs, and follows its state. Reads the rows at first, and again when the
 * screen comes back to the front and they may have changed. Draws nothing: screens with rows of their own can use it,
 * too.
 */
export function useList(
  def: ListDefinition<any, any>,
  dialect: Dialect,
  props: Record<string, any> & { componentId: string },
): {
  /** Undefined until the tab's definition is loaded. */
  model: ListModel | undefined;
  /** Undefined as long as `model` is. */
  state: ListState | undefined;
  /** The tabs that the user may see. Undefined for a list without tabs. */
  tabs: ListTab[] | undefined;
  /** Index of the tab that is shown. */
  tab: number;
  /** Shows another tab, and reads its rows if they are missing or may have changed. */
  setTab(index: number): void;
  /** How the list was opened, and what its tabs have in common. */
  shared: OpenedList;
} {
  const [shared] = useState<OpenedList>(() => ({
    componentId: props.componentId,
    screenParams: parseScreenParams(props),
    dialect,
    options: def.tabs && def.options,
    optionValues: {},
    load: def.load,
  }));
  const [tabs] = useState(() => def.tabs && allowedTabs(def.tabs, shared.screenParams));
  const [models, setModels] = useState<(ListModel | undefined)[]>(() =>
    tabs ? [] : [connectToScreen(new ListModel(def, def.code, shared))],
  );
  const [tab, setTab] = useState(0);
  const model = models[tab];

  useEffect(() => {
    let left = false;
    if (model) model.refreshIfOutdated();
    else
      void loadTabDefinition(def, tabs![tab]!).then(body => {
        if (!left)
          setModels(all => {
            const added = new ListModel(body, body.code, shared, undefined, tabs![tab]!.label);
            return Object.assign([...all], { [tab]: connectToScreen(added) });
          });
      });
    return () => {
      left = true;
    };
  }, [model, tab, tabs, def, shared]);
  useOnReappear(props.componentId, () => model?.refreshIfOutdated());
  /**
   * Reads the rows again if something was stored meanwhile. Does nothing while another screen or a dialog is in front.
   */
  const refreshIfVisible = () => {
    if (navigation.currentComponentId() === props.componentId && !layers.isOpen()) model?.refreshIfOutdated();
  };
  useOnAppResume(refreshIfVisible);
  const onChange = useEffectEvent(refreshIfVisible);
  // Something that the user has begun on one tab may end after he has changed to another. The tab where it began reads
  // its rows again itself.
  useEffect(() => (tabs ? savedChanges.watch(() => queueMicrotask(onChange)) : undefined), [tabs]);
  // Conditions such as "today" now mean another day.
  useOnNewDay(() => model?.refreshIfOutdated());

  const state = useObservable<ListState | undefined>(model?.observableState ?? NO_STATE);
  return { model, state, tabs, tab, setTab, shared };
}
