import { translate } from '@/core/translate';
import type { IconName } from '@/utils/images/icons';
import { NuvButton } from '../buttons/NuvButton';
import type { FieldProps } from '../fields/Field';

/** A button with an icon in a form. It has no value; `onPress` gets its `callbackMessage`. */
export function NuvImageField(
  p: Pick<FieldProps<unknown>, 'label' | 'readonly' | 'style' | 'testID'> & {
    /** Name of one of the app's own pictures. */
    icon: IconName;
    callbackMessage: string;
    onPress: (callbackMessage: string) => void;
  },
) {
  return (
    <NuvButton
      icon={p.icon}
      text={translate._(p.label)}
      disabled={p.readonly}
      testID={p.testID}
      onPress={() => p.onPress(p.callbackMessage)}
      style={[{ marginBottom: 12 }, p.style]}
    />
  );
}
