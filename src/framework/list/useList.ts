import { useEffect, useEffectEvent, useState } from 'react';
import type { ListFilterEntry } from '@/core/data';
import { navigation, useOnReappear } from '@/core/navigation';
import { useOnNewDay } from '@/core/newDay';
import { Observable, useObservable } from '@/core/observable';
import { useOnAppResume } from '@/core/polling';
import { savedChanges } from '@/core/savedChanges';
import { isRegistered, loadDefinition } from '@/core/screenRegistry';
import { layers } from '@/ui/dialogs/layers';
import { ListModel, type ListState, type OpenedList } from './listModel';
import { recordFormOf, viewOnlyForm } from './openRecord';
import { hasRight } from './rights';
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

const toCondition = ({ field, operator, value, ...extra }: ListFilterEntry): Condition => [
  field,
  operator ?? '',
  value,
  extra,
];
/** A list of conditions, or a single one. */
const toFilterEntries = (value: any): ListFilterEntry[] => [value].flat().filter(entry => entry?.field);
const isPlainObject = (value: any): boolean =>
  !!value && typeof value === 'object' && !Array.isArray(value) && !value.field;

/** What the opener handed over, under whichever of its names. The one place where they are read. */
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

/** A list's right is named after its code, as nearly all are. */
const listRightOf = (tab: ListTab) =>
  tab.rights?.list ?? `${tab.listScreen!.slice(0, 3)}.${tab.listScreen}.00`.toLowerCase();

/** Those that the user may see. Where there is none the first one stays: it says what is wrong. */
export function allowedTabs(tabs: ListTab[], params: ListParams): ListTab[] {
  const seen = tabs.filter(
    tab =>
      (!tab.listScreen || isRegistered(tab.listScreen)) &&
      (!(tab.listScreen || tab.rights) || hasRight(listRightOf(tab))) &&
      tab.isShown?.(params) !== false,
  );
  return seen.length ? seen : tabs.slice(0, 1);
}

/** Both hold: what the other list always asks for, and what the tab adds. */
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
 * A tab says what it does differently. One that names another list takes that one's rows, options and search, and
 * adds its own conditions to that one's. Records are only looked at there: they are kept in their own list.
 */
export async function loadTabDefinition(
  def: ListDefinition<any, any>,
  { listScreen, isShown, ...tab }: ListTab,
): Promise<ListDefinition<any, any>> {
  // The options of a list with tabs hold for all of them, so they aren't the tab's.
  if (!listScreen) return { ...def, options: undefined, ...tab };
  const other = ((await loadDefinition(listScreen)) as { def?: ListDefinition<any, any> } | undefined)?.def;
  if (!other) throw new Error(`${listScreen} is no declared list`);
  return {
    ...other,
    // What is finished belongs to the record as well.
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

/** Until the tab's list is there. */
const NO_STATE = new Observable(undefined);

/** The logic of an opened list. A screen of one's own can stand on it as well as the engine's. */
export function useList(
  def: ListDefinition<any, any>,
  dialect: Dialect,
  props: Record<string, any> & { componentId: string },
) {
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
    if (model) model.ensureUpToDate();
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
  useOnReappear(props.componentId, () => model?.ensureUpToDate());
  const refreshIfVisible = () => {
    // While a question about a row is open, the rows stay as they are.
    if (navigation.currentComponentId() === props.componentId && !layers.isOpen()) model?.ensureUpToDate();
  };
  useOnAppResume(refreshIfVisible);
  const onChange = useEffectEvent(refreshIfVisible);
  // What was begun on one tab can end while the next one is shown. The tab that it ends on reads again by itself, at once.
  useEffect(() => (tabs ? savedChanges.watch(() => queueMicrotask(onChange)) : undefined), [tabs]);
  // What is chosen by "today" is another choice now.
  useOnNewDay(() => model?.ensureUpToDate());

  const state = useObservable<ListState | undefined>(model?.stateCell ?? NO_STATE);
  return { model, state, tabs, tab, setTab, shared };
}
