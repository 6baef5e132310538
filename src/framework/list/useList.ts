import { useEffect, useState, useSyncExternalStore } from 'react';
import type { ListFilterEntry } from '@/core/data';
import { useAppeared } from '@/core/navigation';
import { definitionOf, isRegistered } from '@/core/registry';
import { withScreen } from './actions';
import { can, ListModel, type Shared } from './model';
import {
  type Cond,
  type Ctx,
  type Dialect,
  type ListDef,
  type Opening,
  type Part,
  resolve,
  type Tab,
} from './types';

const condOf = ({ field, operator, value, ...extra }: ListFilterEntry): Cond => [
  field,
  operator ?? '',
  value,
  extra,
];
const entriesOf = (value: unknown): ListFilterEntry[] =>
  Array.isArray(value) ? value.filter(entry => entry?.field) : [];

/** What the opener handed over, under whichever of its names. The one place where they are read. */
export function openingOf(props: Record<string, any>): Opening {
  const { pageType, defaultParam } = props;
  const many = props.isMultiLookup || pageType === 'MLOOKUP';
  const single = props.isLookup || pageType === 'LOOKUP';
  const chosen = props.widgetData;
  return {
    mode: many ? 'pickMany' : single ? 'pick' : 'list',
    part: {
      filters: [...entriesOf(props.listFilter), ...entriesOf(props.filterScreenParameter)].map(condOf),
      sorts: props.listSort,
      params: {
        ...(defaultParam && !Array.isArray(defaultParam) && !defaultParam.field && defaultParam),
        ...props.paramsDefault,
        ...props.params,
      },
    },
    search: String(props.searchTextFromLookup ?? props.lookupSearch ?? ''),
    chosen: Array.isArray(chosen) ? chosen : [],
    parameters: props.optional_parameters ?? props.parameters,
    props,
  };
}

/** The first one stays in any case: it says what is wrong. */
export const tabsFor = (tabs: Tab[], opening: Opening): Tab[] =>
  tabs.filter(
    (tab, at) =>
      at === 0 ||
      ((!tab.of || isRegistered(tab.of)) &&
        (!tab.rights || can(tab.rights.list)) &&
        tab.shown?.(opening) !== false),
  );

/** Both hold: what the other list always asks for, and what the tab adds. */
const both =
  (...bases: ListDef['base'][]) =>
  (c: Ctx): Part => {
    const parts = bases.map(base => resolve(base, c) ?? {});
    return {
      ...Object.assign({}, ...parts),
      filters: parts.flatMap(part => part.filters ?? []),
      where: parts.flatMap(part => part.where ?? []),
      params: Object.assign({}, ...parts.map(part => part.params)),
    };
  };

/**
 * A tab says what it does differently. One that names another list takes that one's source, rights and rows, and
 * adds its own conditions to that one's.
 */
async function bodyOf(def: ListDef<any, any>, tab: Tab): Promise<ListDef<any, any>> {
  if (!tab.of) return { ...def, ...tab };
  const other = ((await definitionOf(tab.of)) as { def?: ListDef<any, any> } | undefined)?.def;
  if (!other) throw new Error(`${tab.of} is no declared list`);
  // What the other list leaves open isn't answered by this one's records.
  const own = {
    ...def,
    record: undefined,
    tap: undefined,
    menu: undefined,
    reports: undefined,
    remove: undefined,
  };
  return { ...own, ...other, ...tab, base: both(other.base, tab.base ?? def.base) };
}

const subscribeToNothing = () => () => {};

/** The logic of an opened list. A screen of one's own can stand on it as well as the engine's. */
export function useList(
  def: ListDef<any, any>,
  dialect: Dialect,
  props: Record<string, any> & { componentId: string },
) {
  const [shared] = useState<Shared>(() => ({
    componentId: props.componentId,
    opening: openingOf(props),
    dialect,
    chosen: {},
    parts: {},
    load: def.load,
  }));
  const [tabs] = useState(() => def.tabs && tabsFor(def.tabs, shared.opening));
  const [models, setModels] = useState<(ListModel | undefined)[]>(() =>
    tabs ? [] : [withScreen(new ListModel(def, def.code, shared))],
  );
  const [tab, setTab] = useState(0);
  const model = models[tab];

  useEffect(() => {
    let left = false;
    if (model) model.show();
    else
      void bodyOf(def, tabs![tab]!).then(body => {
        if (!left)
          setModels(all =>
            Object.assign([...all], { [tab]: withScreen(new ListModel(body, body.code, shared)) }),
          );
      });
    return () => {
      left = true;
    };
  }, [model, tab, tabs, def, shared]);
  useAppeared(props.componentId, () => model?.show());

  const state = useSyncExternalStore(
    model?.subscribe ?? subscribeToNothing,
    () => model?.state,
    () => model?.state,
  );
  return { model, state, tabs, tab, setTab, shared };
}
