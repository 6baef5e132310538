import { useEffect, useState, useSyncExternalStore } from 'react';
import type { ListFilterEntry } from '@/core/data';
import { useAppeared } from '@/core/navigation';
import { definitionOf } from '@/core/registry';
import { withScreen } from './actions';
import { ListModel, type Shared } from './model';
import type { Cond, Dialect, ListDef, Opening, Tab } from './types';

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

/** A tab says what it does differently; one that names another list takes that one's source, rights and rows. */
async function bodyOf(def: ListDef<any, any>, tab: Tab) {
  if (!tab.of) return { ...def, ...tab };
  const other = (await definitionOf(tab.of)) as { def?: ListDef<any, any> } | undefined;
  return {
    ...def,
    tap: undefined,
    record: undefined,
    menu: undefined,
    reports: undefined,
    ...other?.def,
    ...tab,
  };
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
  const [models, setModels] = useState<(ListModel | undefined)[]>(() =>
    def.tabs ? [] : [withScreen(new ListModel(def, def.code, shared))],
  );
  const [tab, setTab] = useState(0);
  const model = models[tab];

  useEffect(() => {
    let left = false;
    if (model) model.show();
    else
      void bodyOf(def, def.tabs![tab]!).then(body => {
        if (!left)
          setModels(all =>
            Object.assign([...all], { [tab]: withScreen(new ListModel(body, body.code, shared)) }),
          );
      });
    return () => {
      left = true;
    };
  }, [model, tab, def, shared]);
  useAppeared(props.componentId, () => model?.show());

  const state = useSyncExternalStore(
    model?.subscribe ?? subscribeToNothing,
    () => model?.state,
    () => model?.state,
  );
  return { model, state, tab, setTab, shared };
}
