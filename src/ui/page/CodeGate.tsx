import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { ScrollView, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { Icon } from '../buttons/Icon';
import { KeyPad } from '../buttons/KeyPad';
import { NuvButton } from '../buttons/NuvButton';
import { NuvTextInput, type TextHandle } from '../fields/NuvTextInput';
import { useFrontFocus, useQuietFocus, useStrayKeys } from '../scanner/useScanner';

interface Props {
  title: string;
  /** Lets in, or says why not and answers what stays in the field. */
  onEnter: (code: string) => Promise<string | undefined>;
}

interface Typed {
  code: string;
  stage: 'typed' | 'checked' | 'refused';
}

/** Who works with this device now: one code for people who share it. */
export function CodeGate({ title, onEnter }: Props) {
  const [{ code, stage }, draw] = useState<Typed>({ code: '', stage: 'typed' });
  /** The same at once: a scanner types faster than a screen is drawn. */
  const now = useRef<Typed>({ code, stage });
  const { height } = useWindowDimensions();
  function set(next: Typed) {
    now.current = next;
    draw(next);
  }
  const type = (text: string) => set({ code: text, stage: 'typed' });
  /** Whether the code before was let in: the next one waits for that. */
  const before = useRef(Promise.resolve(false));

  async function enter() {
    const { code, stage } = now.current;
    if (!code || stage === 'checked') return;
    const sent: Typed = { code, stage: 'checked' };
    set(sent);
    let left: string | undefined = code;
    const entering = before.current.then(async isIn => {
      if (isIn) return true;
      left = await onEnter(code);
      return left === undefined;
    });
    before.current = entering.catch(() => false);
    await before.current;
    // Who has typed on meanwhile is at the next code.
    if (now.current === sent) set({ code: left ?? code, stage: 'refused' });
  }

  const field = useRef<TextHandle>(null);
  const { quiet, awaitCode, onPressIn } = useQuietFocus(field, true);
  const enterBadge = (badge: string) => {
    type(badge);
    void enter();
  };
  useStrayKeys(field, useFrontFocus(field), enterBadge, type);
  const onSent = useEffectEvent(awaitCode);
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
          onChange={text => type(text ?? '')}
          onSubmit={() => void enter()}
          showSoftInputOnFocus={!quiet}
          onPressIn={onPressIn}
        />
        {/* After a code that was entered the next key begins a new one: nobody can read what stands there. */}
        <KeyPad text={stage === 'typed' ? code : ''} onType={type} />
        <NuvButton
          text={translate._(stage === 'checked' ? 'Kontrol ediliyor ...' : 'GİRİŞ')}
          testID="GİRİŞ"
          disabled={!code || stage === 'checked'}
          onPress={() => void enter()}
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
