import type { ComponentType } from 'react';
import type { ListFilterEntry } from '@/core/data';
import { NuvListPageBase } from './ListPage';
import { entryOf, optionPart } from './request';
import { type Dialect, type ListContext, type ListDefinition, type Row, resolve } from './types';

export interface ListScreen {
  def: ListDefinition<any, any>;
  method: string;
  offered(): ListFilterEntry[];
  draw: ComponentType<any>;
}

/** Which records the list begins with, for codes that are typed elsewhere. */
function offeredBy({ options = [] }: ListDefinition<any, any>): ListFilterEntry[] {
  const list = { dialect: 'class', optionValues: {} } as ListContext;
  return options
    .filter(option => option.appliesToTypedCodes)
    .flatMap(option => {
      const start = resolve(option.initialValue, list);
      const part = option.requestPart
        ? option.requestPart(start, list)
        : optionPart(option, start, [], list.dialect);
      return part.filters ?? [];
    })
    .map(entryOf);
}

function screen(def: ListDefinition<any, any>, dialect: Dialect): ListScreen {
  const draw = (props: { componentId: string }) => <NuvListPageBase {...props} def={def} dialect={dialect} />;
  return { def, method: def.method, offered: () => offeredBy(def), draw };
}

/**
 * Declares a list. What is exported goes into the area's screens.ts under the list's code; `.functional` is the
 * twin registered under the code followed by "Functional".
 */
export function defineList<R extends Row = Row, L = undefined>(
  def: ListDefinition<R, L>,
): ListScreen & { functional: ListScreen } {
  const { functional, ...own } = def;
  return { ...screen(own, 'class'), functional: screen({ ...own, ...functional }, 'functional') };
}
