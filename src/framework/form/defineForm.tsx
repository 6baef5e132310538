import type { ComponentType } from 'react';
import { NuvDynamicView } from './FormScreen';
import { LineForm } from './LineForm';
import type { FormDefinition, LineFormDefinition } from './types';

export interface DefinedForm {
  def: FormDefinition;
  draw: ComponentType<any>;
}
export interface DefinedLineForm {
  line: LineFormDefinition;
  draw: ComponentType<any>;
}

/**
 * Declares a form. Register what it returns in the area's screens.ts, under the form's code. With the type of its
 * record, `defineForm<CashSlip>({…})`, the compiler knows the fields.
 */
export function defineForm(definition: FormDefinition): DefinedForm;
export function defineForm<R>(definition: FormDefinition<R>): DefinedForm;
export function defineForm(def: FormDefinition): DefinedForm {
  return { def, draw: props => <NuvDynamicView {...props} def={def} /> };
}

/**
 * Declares the form for the lines of a tab. It is registered like any screen. The types are those of the line and of
 * the record that it belongs to: `defineLineForm<CashSlipLine, CashSlip>({…})`.
 */
export function defineLineForm(definition: LineFormDefinition): DefinedLineForm;
export function defineLineForm<R, Parent>(definition: LineFormDefinition<R, Parent>): DefinedLineForm;
export function defineLineForm(line: LineFormDefinition): DefinedLineForm {
  return { line, draw: props => <LineForm {...props} def={line} /> };
}
