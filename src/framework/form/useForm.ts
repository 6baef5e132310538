import { useObservable } from '@/core/observable';
import type { Form, LiveForm } from './types';

/** Returns what `read` gives for the form, and draws the component again after every change of the form. */
export function useForm<R, T>(form: LiveForm<R>, read: (form: Form<R>) => T): T;
export function useForm<T>(form: LiveForm, read: (form: Form) => T): T;
export function useForm<T>(form: LiveForm, read: (form: Form) => T): T {
  'use no memo'; // The form is the same object before and after a change.
  useObservable(form.revision);
  return read(form);
}
