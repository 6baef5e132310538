import { useObservable } from '@/core/observable';
import type { Form, LiveForm } from './types';

/** What a component of an area reads of its form, read again after every change. */
export function useForm<T>(form: LiveForm, read: (form: Form) => T): T {
  'use no memo'; // The form is the same object before and after a change.
  useObservable(form.revision);
  return read(form);
}
