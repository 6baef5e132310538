import type { ReactNode } from 'react';
import { Image, type StyleProp, StyleSheet, Text, type TextStyle } from 'react-native';
import { appinfo } from '@/core/appinfo';
import { type MessagePart, parseMessage } from './messageText';

/**
 * Returns the element for a text or an emoticon. Images are only taken from the service's own folder, never from an
 * address in a message. If the build has no such folder, the emoticon's name is shown, such as ":smile:".
 */
const drawPart = (part: MessagePart, at: number): ReactNode =>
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

/** Shows a chat message with its emoticons. */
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
      {parseMessage(text, { oneLine: lines === 1 }).map(drawPart)}
    </Text>
  );
}

const styles = StyleSheet.create({ icon: { width: 20, height: 20 } });
