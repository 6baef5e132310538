import type { ComponentType } from 'react';
import { NuvDynamicView } from './FormScreen';
import { LineForm } from './LineForm';
import type { FormDef, LineDef } from './types';

export interface FormScreen {
  def: FormDef;
  draw: ComponentType<any>;
}
export interface LineScreen {
  line: LineDef;
  draw: ComponentType<any>;
}

/** Declares a form. What is exported goes into the area's screens.ts under the form's code. */
export const defineForm = (def: FormDef): FormScreen => ({
  def,
  draw: props => <NuvDynamicView {...props} def={def} />,
});

/** Declares the form of one line of another form's tab, registered like any screen. */
export const defineLineForm = (line: LineDef): LineScreen => ({
  line,
  draw: props => <LineForm {...props} def={line} />,
});
