import { showCodeRefused } from '@/ui/scanner/codeHandling';
import { askIntendedQuantity } from './askIntendedQuantity';
import { NuvNumberInput, type NuvNumberInputProps } from './NuvTextInput';

/** A quantity. A code that is scanned here never becomes one: who knows what to do with codes takes it. */
export const NuvQuantityInput = (p: NuvNumberInputProps) => (
  <NuvNumberInput onCode={showCodeRefused} askIntendedNumber={askIntendedQuantity} {...p} />
);
