import type { ComponentType } from 'react';
import type { ListFilterEntry } from '@/core/data';
import { NuvListPageBase } from './ListPage';
import { defaultOptionPart, toFilterEntry } from './listRequest';
import { type Dialect, type ListContext, type ListDefinition, type Row, resolveValue } from './types';

export interface ListScreen {
  def: ListDefinition<any, any>;
  method: string;
  /**
   * Returns the conditions that also apply to codes that are typed in forms, such as "only active records": those of
   * the options with `appliesToTypedCodes`, at their initial values.
   */
  typedCodeFilters(): ListFilterEntry[];
  draw: ComponentType<any>;
}

function typedCodeFiltersOf({ options = [] }: ListDefinition<any, any>): ListFilterEntry[] {
  const list = { dialect: 'class', optionValues: {} } as ListContext;
  return options
    .filter(option => option.appliesToTypedCodes)
    .flatMap(option => {
      const start = resolveValue(option.initialValue, list);
      const part = option.requestPart
        ? option.requestPart(start, list)
        : defaultOptionPart(option, start, [], list.dialect);
      return part.filters ?? [];
    })
    .map(toFilterEntry);
}

/** Returns the screen for one version of a list. */
function createListScreen(def: ListDefinition<any, any>, dialect: Dialect): ListScreen {
  const draw = (props: { componentId: string }) => <NuvListPageBase {...props} def={def} dialect={dialect} />;
  return { def, method: def.method, typedCodeFilters: () => typedCodeFiltersOf(def), draw };
}

/**
 * Creates a list's screen from its definition. Export the result in the area's screens.ts under the list's code, and
 * `.functional` under the code followed by "Functional".
 */
export function defineList<R extends Row = Row, L = undefined>(
  def: ListDefinition<R, L>,
): ListScreen & { functional: ListScreen } {
  const { functional, ...own } = def;
  return {
    ...createListScreen(own, 'class'),
    functional: createListScreen({ ...own, ...functional }, 'functional'),
  };
}
