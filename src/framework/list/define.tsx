import type { ComponentType } from 'react';
import type { ListFilterEntry } from '@/core/data';
import { NuvListPageBase } from './ListPage';
import { entryOf, optionPart } from './request';
import { type Ctx, type Dialect, type ListDef, type Row, resolve } from './types';

export interface ListScreen {
  def: ListDef<any, any>;
  method: string;
  offered(): ListFilterEntry[];
  draw: ComponentType<any>;
}

/** Which records the list begins with, for codes that are typed elsewhere. */
function offeredBy({ options = [] }: ListDef<any, any>): ListFilterEntry[] {
  const c = { dialect: 'class', chosen: {} } as Ctx;
  return options
    .filter(option => option.offers)
    .flatMap(option => {
      const start = resolve(option.start, c);
      const part = option.part ? option.part(start, c) : optionPart(option, start, [], c.dialect);
      return part.filters ?? [];
    })
    .map(entryOf);
}

function screen(def: ListDef<any, any>, dialect: Dialect): ListScreen {
  const draw = (props: { componentId: string }) => <NuvListPageBase {...props} def={def} dialect={dialect} />;
  return { def, method: def.method, offered: () => offeredBy(def), draw };
}

/**
 * Declares a list. What is exported goes into the area's screens.ts under the list's code; `.functional` is the
 * twin registered under the code followed by "Functional".
 */
export function defineList<R extends Row = Row, L = undefined>(
  def: ListDef<R, L>,
): ListScreen & { functional: ListScreen } {
  const { functional, ...own } = def;
  return { ...screen(own, 'class'), functional: screen({ ...own, ...functional }, 'functional') };
}
