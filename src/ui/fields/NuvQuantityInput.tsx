import { showCodeRefused } from '@/ui/scanner/codeHandling';
import { askIntendedQuantity } from './askIntendedQuantity';
import { NuvNumberInput, type NuvNumberInputProps } from './NuvTextInput';

/**
 * An input for quantities. Refuses scanned codes unless `onCode` takes them, and asks the user what he meant by a text
 * such as "12.500".
 */
export const NuvQuantityInput = (p: NuvNumberInputProps) => (
  <NuvNumberInput onCode={showCodeRefused} askIntendedNumber={askIntendedQuantity} {...p} />
);
