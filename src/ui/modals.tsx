/*
 * Both components are controlled by their owner: they draw nothing unless `visible` is true, and a
 * press only runs the callback that was passed in. Neither hides itself, so the owner has to
 * change `visible` in response. Each wraps its content in an `Overlay` and hands the way out to it
 * as `onLeave`.
 */
import type { ReactNode } from 'react';
import { colors } from '@/core/colors';
import type { AlertType } from '@/core/enums';
import { AlertBox, DialogBox, type DialogButton, Overlay } from './dialogs';

/**
 * Dialogs whose owner holds their visibility, for notices that end by themselves. Where the user answers, `ask`,
 * `show` and `chooseMany` read better.
 */
interface AlertButton {
  /**
   * Also identifies the button: a choice comes back as its text, and the first button with that
   * text gets the press, so texts within one alert must differ.
   */
  text: string;
  onPress?: () => void;
}

export function NuvAlert(p: {
  visible: boolean;
  alertType?: AlertType;
  title?: string;
  subject?: string;
  pressedButton?: readonly AlertButton[];
  onRequestClose?: () => void;
  alertBttnCollor?: string;
  testID?: string;
}) {
  const { title = 'Değişiklik Kaydedilmedi', subject = 'sis00250' } = p;
  const buttons = p.pressedButton ?? [{ text: 'Tamam' }, { text: 'Evet' }];
  if (!p.visible) return null;
  return (
    <Overlay title={title} onLeave={p.onRequestClose}>
      <AlertBox
        type={p.alertType}
        title={title}
        text={subject}
        choices={buttons.map(button => button.text)}
        onChoice={text => buttons.find(button => button.text === text)?.onPress?.()}
        buttonColor={p.alertBttnCollor}
        testID={p.testID}
      />
    </Overlay>
  );
}

/** Content of one's own above one to three buttons. The back key cancels or closes, it never submits. */
export function NuvModalEmpty(p: {
  visible: boolean;
  title: string;
  modalComponents?: ReactNode;
  buttonPart?: 'single' | 'double' | 'triple';
  onPressSubmit?: () => void;
  onPressCancel?: () => void;
  onPressThird?: () => void;
  onPressClose?: () => void;
  firstButtonTitle?: string;
  secondButtonTitle?: string;
  thirdButtonTitle?: string;
  singleButtonTitle?: string;
}) {
  if (!p.visible) return null;
  const triple = p.buttonPart === 'triple';
  // With three buttons the passed title is ignored and "Tamam" stays. An empty title falls back to
  // it too, because of `||`.
  const submit = {
    text: (!triple && p.firstButtonTitle) || 'Tamam',
    color: colors.ACTIONPOSITIVE,
    onPress: p.onPressSubmit,
  };
  const cancel = {
    text: (!triple && p.secondButtonTitle) || 'Vazgeç',
    color: colors.ACTIONNEGATIVE,
    onPress: p.onPressCancel,
  };
  // Without `buttonPart` the lookup finds no entry, and `DialogBox` receives undefined for its
  // buttons.
  const buttons: Record<string, DialogButton[]> = {
    single: [{ text: p.singleButtonTitle ?? 'Kapat', onPress: p.onPressClose }],
    double: [submit, cancel],
    triple: [
      submit,
      { text: p.thirdButtonTitle ?? '', color: colors.TEXTORANGE, onPress: p.onPressThird },
      cancel,
    ],
  };
  return (
    <Overlay title={p.title} onLeave={p.onPressCancel ?? p.onPressClose}>
      <DialogBox title={p.title} buttons={buttons[p.buttonPart ?? '']}>
        {p.modalComponents}
      </DialogBox>
    </Overlay>
  );
}
