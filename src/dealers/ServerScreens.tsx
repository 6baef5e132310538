import { type ComponentRef, useEffect, useEffectEvent, useRef, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { navigation } from '@/core/navigation';
import type { Member } from '@/core/records/dealers';
import { useTakeLatest } from '@/core/takeLatest';
import { translate } from '@/core/translate';
import { webservice } from '@/core/webservice';
import { LoadingWithRetry } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { serverParameters } from './serverParameters';

/**
 * Fetches a value when the screen opens. `value` is undefined until the first answer; `fetchAgain` fetches it once
 * more, and the old one stays meanwhile. `fetch` handles its failures itself.
 */
function useFetched<T>(fetch: () => Promise<T>): [value: T | undefined, fetchAgain: () => void] {
  const [value, setValue] = useState<T>();
  const newest = useTakeLatest();
  const fetchAgain = () => void newest(fetch(), setValue);
  const onOpen = useEffectEvent(fetchAgain);
  useEffect(() => onOpen(), []);
  return [value, fetchAgain];
}

/** What the screen shows, each with its index in the server's answer. */
const STATUS_FIELDS: [text: string, place: number | 'address'][] = [
  ['Masaüstü', 1],
  ['Mobil', 7],
  ['Otel', 8],
  ['Çalışma Süresi', 9],
  ['Sunucu Türü', 3],
  ['Sunucu Adresi', 'address'],
  ['Port', 2],
  ['Durum', 6],
  ['Bağlı Kullanıcı', 5],
  ['Ürünler', 0],
];

interface Props {
  componentId: string;
  title: string;
  uye: Partial<Member>;
}

/** Shows the state of a member's server: how long it has been running, for how many users, and so on. */
export function ServerStatusScreen({ componentId, title, uye }: Props) {
  const [values, fetchAgain] = useFetched(async () => {
    const answer = await webservice.call<unknown[]>(
      'nuv_sunucu_durumu_getir',
      { params: serverParameters(uye) },
      { silent: true },
    );
    const read = answer.state === 'done' && Array.isArray(answer.reply.result);
    if (read) infoPanel.updatePanel('Sunucu durumu getirildi.', 'Success');
    // If the device itself is offline, nothing is known of the server.
    else if (!('unsent' in answer)) infoPanel.updatePanel('Sunucu muhtemelen çalışmıyor.', 'Warning');
    else infoPanel.updatePanel('Bağlantı yok!', 'Error');
    return read ? answer.reply.result! : [];
  });
  return (
    <View style={styles.page}>
      <NuvNavbar title={title} onBack={() => navigation.pop(componentId)} />
      {values ? (
        <ScrollView>
          {STATUS_FIELDS.map(([text, place]) => (
            <View key={text}>
              <Text style={styles.caption}>{translate._(text)}</Text>
              <Text selectable style={styles.value}>
                {String((place === 'address' ? uye.sunucuadresi : values[place]) || '-')}
              </Text>
            </View>
          ))}
        </ScrollView>
      ) : (
        <LoadingWithRetry text={title} onRetry={fetchAgain} />
      )}
    </View>
  );
}

/**
 * Shows the last 400 lines of a log of a member's server. `wsName`: the method that reads it. `prefix`: what is cut off
 * from each line.
 */
export function ServerLogScreen({
  componentId,
  title,
  uye,
  wsName,
  prefix,
}: Props & { wsName: string; prefix: string }) {
  const scroll = useRef<ComponentRef<typeof ScrollView>>(null);
  const [lines, fetchAgain] = useFetched(async () => {
    const answer = await webservice.call<{ durum?: string; sonuc?: string; mesaj?: string }>(wsName, {
      params: { ...serverParameters(uye), satirsayisi: 400 },
    });
    if (answer.state !== 'done') return [];
    const { durum, sonuc = '', mesaj } = answer.reply.result ?? {};
    const read = durum === 'tamam';
    if (mesaj) infoPanel.updatePanel(mesaj, read ? 'Success' : 'Warning');
    return read ? sonuc.split('\n').map(line => line.replace(prefix, '')) : [];
  });
  return (
    <View style={styles.page}>
      <NuvNavbar title={title} onBack={() => navigation.pop(componentId)} />
      {lines ? (
        <ScrollView ref={scroll} onContentSizeChange={() => scroll.current?.scrollToEnd({ animated: false })}>
          {lines.map((line, at) => (
            <Text key={at} selectable style={styles.line}>
              {line}
            </Text>
          ))}
        </ScrollView>
      ) : (
        <LoadingWithRetry text={title} onRetry={fetchAgain} />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1 },
  caption: {
    backgroundColor: '#d0d6e2',
    color: colors.TEXTDARK,
    fontSize: fonts.FONTSIZETEXT,
    fontWeight: 'bold',
    paddingHorizontal: 16,
    paddingVertical: 6,
  },
  value: { color: colors.TEXTDARK, fontSize: fonts.FONTSIZETEXT, paddingHorizontal: 16, paddingVertical: 10 },
  line: { color: colors.TEXTDARK, fontSize: 12, paddingHorizontal: 8, paddingVertical: 2 },
});
