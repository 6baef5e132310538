import { infoPanel } from '@/core/info';
import { translate } from '@/core/translate';
import { missSound } from '@/platform/sound';
import { NuvNumberInput, type NuvNumberInputProps } from './NuvTextInput';

export function refuseCode(code: string) {
  void missSound();
  infoPanel.updatePanel(`${code} ${translate._('bir barkod, miktar değil.')}`, 'Warning');
}

/** A quantity. A code that a scanner types here never becomes one: who knows what to do with codes takes it. */
export const NuvQuantityInput = (p: NuvNumberInputProps) => <NuvNumberInput onCode={refuseCode} {...p} />;
