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

/** Declares a form. Register what it returns in the area's screens.ts, under the form's code. */
export const defineForm = (def: FormDefinition): DefinedForm => ({
  def,
  draw: props => <NuvDynamicView {...props} def={def} />,
});

/** Declares the form for the lines of a tab. It is registered like any screen. */
export const defineLineForm = (line: LineFormDefinition): DefinedLineForm => ({
  line,
  draw: props => <LineForm {...props} def={line} />,
});
