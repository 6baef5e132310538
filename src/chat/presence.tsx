import { StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { translate } from '@/core/translate';

/** The states in which users can be, by the server's number. */
export const chatPresences = [
  { text: 'Çevrimiçi', color: colors.CHATONL },
  { text: 'Görünmez', color: colors.CHATOFFL },
  { text: 'Uzakta', color: colors.CHATAWAYSTATUS },
  { text: 'Meşgul', color: colors.CHATBUSYSTATUS },
] as const;

export const findPresence = (value: unknown) => chatPresences[Number.parseInt(String(value ?? ''), 10)];

/** A coloured dot for a person's state; nothing for groups. */
export function PresenceDot({ value, size = 12 }: { value: unknown; size?: number }) {
  const presence = findPresence(value);
  return presence ? (
    <View
      role="img"
      accessibilityLabel={translate._(presence.text)}
      style={[styles.dot, { width: size, height: size, backgroundColor: presence.color }]}
    />
  ) : null;
}

const styles = StyleSheet.create({ dot: { borderRadius: 20, borderWidth: 1, borderColor: '#ffffff' } });
