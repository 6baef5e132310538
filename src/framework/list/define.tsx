import type { ComponentType } from 'react';
import { NuvListPageBase } from './ListPage';
import type { Dialect, ListDef, Row } from './types';

export interface ListScreen {
  def: ListDef<any, any>;
  method: string;
  draw: ComponentType<any>;
}

function screen(def: ListDef<any, any>, dialect: Dialect): ListScreen {
  const draw = (props: { componentId: string }) => <NuvListPageBase {...props} def={def} dialect={dialect} />;
  return { def, method: def.method, draw };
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
