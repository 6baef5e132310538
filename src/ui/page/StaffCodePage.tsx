import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { ScrollView, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { Icon } from '@/ui/buttons/Icon';
import { KeyPad } from '@/ui/buttons/KeyPad';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { NuvTextInput, type TextHandle } from '@/ui/fields/NuvTextInput';
import {
  useCodesForOrdinaryField,
  useFocusInFront,
  useFocusWithoutKeyboard,
} from '@/ui/scanner/useCodeField';

interface Props {
  title: string;
  /**
   * Checks the code. Returns undefined if it was right. Otherwise has told the user why, and returns the text that
   * stays in the field.
   */
  onEnter: (code: string) => Promise<string | undefined>;
}

interface CodeState {
  code: string;
  stage: 'typed' | 'checked' | 'refused';
}

/** Asks for the personal code of whoever works with a shared device now: typed, or scanned from a badge. */
export function StaffCodePage({ title, onEnter }: Props) {
  const [{ code, stage }, setState] = useState<CodeState>({ code: '', stage: 'typed' });
  /** The same as the state, but up to date at once: a scanner types faster than the screen is drawn. */
  const latest = useRef<CodeState>({ code, stage });
  const { height } = useWindowDimensions();
  function update(next: CodeState) {
    latest.current = next;
    setState(next);
  }
  /** Changes the code in the field, which can then be entered. */
  const setCode = (text: string) => update({ code: text, stage: 'typed' });
  /** Whether the code before was accepted. The next one waits for that. */
  const previousEntry = useRef(Promise.resolve(false));

  /** Checks the typed code with `onEnter`. Does nothing without a code, or while one is being checked. */
  async function submit() {
    const { code, stage } = latest.current;
    if (!code || stage === 'checked') return;
    const sent: CodeState = { code, stage: 'checked' };
    update(sent);
    let left: string | undefined = code;
    const entering = previousEntry.current.then(async isIn => {
      if (isIn) return true;
      left = await onEnter(code);
      return left === undefined;
    });
    previousEntry.current = entering.catch(() => false);
    await previousEntry.current;
    // If the user has typed on in the meantime, the field already holds the next code.
    if (latest.current === sent) update({ code: left ?? code, stage: 'refused' });
  }

  const field = useRef<TextHandle>(null);
  const { isKeyboardHidden, focusForScanner, onPressIn } = useFocusWithoutKeyboard(field, true);
  /** Puts a scanned code into the field and checks it. */
  const submitBadge = (badge: string) => {
    setCode(badge);
    void submit();
  };
  useCodesForOrdinaryField(field, useFocusInFront(field), submitBadge, setCode);
  const onSent = useEffectEvent(focusForScanner);
  // The next badge replaces the code that was entered.
  useEffect(() => {
    if (stage === 'checked') onSent();
  }, [stage]);

  return (
    <ScrollView contentContainerStyle={styles.page} keyboardShouldPersistTaps="handled">
      <View style={styles.gate}>
        {height > 700 ? (
          <View style={styles.logo}>
            <Icon name="nuv-logo" size={80} />
          </View>
        ) : null}
        <Text role="heading" style={styles.title}>
          {translate._(title)}
        </Text>
        <NuvTextInput
          ref={field}
          label={title}
          kind="password"
          value={code}
          onChange={text => setCode(text ?? '')}
          onSubmit={() => void submit()}
          showSoftInputOnFocus={!isKeyboardHidden}
          onPressIn={onPressIn}
        />
        {/* Once a code has been entered, the next key begins a new one: the old one is hidden, so nobody could correct it. */}
        <KeyPad text={stage === 'typed' ? code : ''} onChange={setCode} />
        <NuvButton
          text={translate._(stage === 'checked' ? 'Kontrol ediliyor ...' : 'GİRİŞ')}
          testID="GİRİŞ"
          disabled={!code || stage === 'checked'}
          onPress={() => void submit()}
        />
      </View>
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  page: { flexGrow: 1, justifyContent: 'center', alignItems: 'center', padding: 16 },
  gate: { width: '100%', maxWidth: 360, gap: 12 },
  logo: { alignItems: 'center' },
  title: {
    fontSize: fonts.FONTSIZEHEADERTEXTMODAL,
    fontWeight: 'bold',
    textAlign: 'center',
    color: colors.TEXTDARK,
  },
});
