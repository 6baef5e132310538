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
  /** Lets in, or says why not and answers what stays in the field. */
  onEnter: (code: string) => Promise<string | undefined>;
}

interface CodeState {
  code: string;
  stage: 'typed' | 'checked' | 'refused';
}

/** Who works with this device now: one code for people who share it. */
export function StaffCodePage({ title, onEnter }: Props) {
  const [{ code, stage }, setState] = useState<CodeState>({ code: '', stage: 'typed' });
  /** The same at once: a scanner types faster than a screen is drawn. */
  const latest = useRef<CodeState>({ code, stage });
  const { height } = useWindowDimensions();
  function update(next: CodeState) {
    latest.current = next;
    setState(next);
  }
  const setCode = (text: string) => update({ code: text, stage: 'typed' });
  /** Whether the code before was let in: the next one waits for that. */
  const previousEntry = useRef(Promise.resolve(false));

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
    // Who has typed on meanwhile is at the next code.
    if (latest.current === sent) update({ code: left ?? code, stage: 'refused' });
  }

  const field = useRef<TextHandle>(null);
  const { quiet, focusForScanner, onPressIn } = useFocusWithoutKeyboard(field, true);
  const submitBadge = (badge: string) => {
    setCode(badge);
    void submit();
  };
  useCodesForOrdinaryField(field, useFocusInFront(field), submitBadge, setCode);
  const onSent = useEffectEvent(focusForScanner);
  // The next badge takes the place of the one that was entered.
  useEffect(() => {
    if (stage === 'checked') onSent();
  }, [stage]);

  return (
    <ScrollView contentContainerStyle={styles.page} keyboardShouldPersistTaps="handled">
      <View style={styles.gate}>
        {height > 700 ? (
          <View style={styles.logo}>
            <Icon name="ico_nuv_logo" size={80} />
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
          showSoftInputOnFocus={!quiet}
          onPressIn={onPressIn}
        />
        {/* After a code that was entered the next key begins a new one: nobody can read what stands there. */}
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
