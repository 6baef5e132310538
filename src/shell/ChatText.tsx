import { Image, type StyleProp, StyleSheet, Text, type TextStyle } from 'react-native';
import { appinfo } from '@/core/appinfo';
import { type MessagePart, messageParts } from './messageText';

/** Emoticons live in a folder of the service's own: no address of a message is ever asked. */
const draw = (part: MessagePart, at: number) =>
  typeof part === 'string' ? (
    part
  ) : appinfo.chatIconsUrl ? (
    <Image
      key={at}
      source={{ uri: appinfo.chatIconsUrl + part.icon }}
      accessibilityLabel={part.name}
      style={styles.icon}
    />
  ) : (
    `:${part.name}:`
  );

/** What somebody has written in the chat, with its emoticons. */
export function ChatText({
  text,
  style,
  lines,
}: {
  text: string;
  style?: StyleProp<TextStyle>;
  lines?: number;
}) {
  return (
    <Text style={style} numberOfLines={lines}>
      {messageParts(text, lines === 1).map(draw)}
    </Text>
  );
}

const styles = StyleSheet.create({ icon: { width: 20, height: 20 } });
