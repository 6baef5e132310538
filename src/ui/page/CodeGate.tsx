import { useRef, useState } from 'react';
import { ScrollView, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { Icon } from '../buttons/Icon';
import { KeyPad } from '../buttons/KeyPad';
import { NuvButton } from '../buttons/NuvButton';
import { NuvTextInput } from '../fields/NuvTextInput';

interface Props {
  title: string;
  /** Lets in, or says why not and answers what stays in the field. */
  onEnter: (code: string) => Promise<string | undefined>;
}

/** Who works with this device now: one code for people who share it. */
export function CodeGate({ title, onEnter }: Props) {
  const [code, setCode] = useState('');
  const { height } = useWindowDimensions();
  const busy = useRef(false);
  const [state, setState] = useState<'typed' | 'checked' | 'refused'>('typed');

  function type(text: string) {
    setCode(text);
    setState('typed');
  }

  async function enter() {
    if (busy.current || !code) return;
    busy.current = true;
    setState('checked');
    try {
      const left = await onEnter(code);
      if (left !== undefined) setCode(left);
    } finally {
      busy.current = false;
      setState('refused');
    }
  }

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
          label={title}
          kind="password"
          value={code}
          onChange={text => type(text ?? '')}
          onSubmit={() => void enter()}
        />
        {/* After a code that was refused the next key begins a new one: nobody can read what stands there. */}
        <KeyPad text={state === 'refused' ? '' : code} onType={type} />
        <NuvButton
          text={translate._(state === 'checked' ? 'Kontrol ediliyor ...' : 'GİRİŞ')}
          testID="GİRİŞ"
          disabled={!code || state === 'checked'}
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
