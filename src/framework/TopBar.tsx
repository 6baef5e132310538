import type { ReactNode } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { Icon } from '@/ui/Icon';

export function TopBar({
  title,
  onBack,
  children,
}: {
  title: string;
  onBack: () => void;
  children?: ReactNode;
}) {
  return (
    <View style={styles.bar}>
      <Pressable role="button" accessibilityLabel={translate._('Geri')} onPress={onBack} style={styles.back}>
        <Icon name="arrow-back-outline" size={24} color={colors.TEXTLIGHT} />
      </Pressable>
      <Text role="heading" numberOfLines={1} style={styles.title}>
        {translate._(title)}
      </Text>
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', alignItems: 'center', minHeight: 52, backgroundColor: colors.BUTTONDARK },
  back: { width: 48, height: 48, alignItems: 'center', justifyContent: 'center' },
  title: { flex: 1, color: colors.TEXTLIGHT, fontSize: fonts.FONTSIZENAVBAR, fontWeight: 'bold' },
});
