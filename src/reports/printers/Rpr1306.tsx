/*
 * Shows a report's text above which a printer's address can be typed, and sends the text to that
 * printer as receipt bytes. The address is parsed on each render, and the button stays disabled
 * until a host and port can be read from it. A print stores the address, takes its place in a
 * queue that outlives the screen, and ends with a message for success or failure.
 */
import { useEffect, useMemo, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { navigation } from '@/core/navigation';
import { translate } from '@/core/translate';
import { sendToNetworkPrinter } from '@/platform/printers';
import { storage } from '@/platform/storage';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { NuvTextInput } from '@/ui/fields/NuvTextInput';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { Preview } from './Preview';
import { contentOf, type PrinterProps } from './Rpr1302';
import { addressOf, printQueue, WAITS } from './send';
import { receiptBytes } from './streams';

const STORED = 'termalPrinterIPAdress';
/** Receipt printers talk to one at a time; a second connection is refused, or mixes its lines with the first. */
const inTurn = printQueue();

/** Prints a character report on a receipt printer in the network. */
export function Rpr1306(p: PrinterProps) {
  // Made once when the screen opens, so the preview and the print have the same text.
  const text = useMemo(() => contentOf(p), []);
  const [address, setAddress] = useState('');
  const [printing, setPrinting] = useState<'waits' | 'runs'>();
  useEffect(() => {
    // Reading takes a moment: what the user has typed by then wins over the stored address.
    void storage.get(STORED).then(stored => stored && setAddress(typed => typed || stored));
  }, []);
  const target = addressOf(address);

  async function print() {
    if (!target) return;
    // Set before the first await, so the button is disabled already while the address is being
    // stored.
    setPrinting('runs');
    await storage.set(STORED, address).catch(() => {});
    try {
      // If an earlier print is unfinished, the second function runs at once and the status becomes
      // 'waits'; the first sets it back to 'runs' when its turn comes. The queue doesn't look at
      // the address, so a print for another printer waits too.
      await inTurn(
        () => {
          setPrinting('runs');
          return sendToNetworkPrinter(target.host, target.port, receiptBytes(text));
        },
        () => setPrinting('waits'),
      );
      infoPanel.updatePanel('Yazıcıya gönderildi.', 'Success');
    } catch {
      infoPanel.updatePanel('Cihaz ile bağlantı kurulamadı.', 'Error');
    }
    setPrinting(undefined);
  }

  return (
    <View style={styles.page}>
      <NuvNavbar title="Yazdır" onBack={() => navigation.pop(p.componentId)} />
      <View style={styles.body}>
        <NuvTextInput
          label="Yazıcı Adresi"
          placeholder="192.168.1.50:9100"
          upper={false}
          value={address}
          error={address && !target ? 'Adres ve port: 192.168.1.50:9100' : undefined}
          onChange={typed => setAddress(typed ?? '')}
        />
        <NuvButton
          text={translate._('Yazdır')}
          icon="print"
          color={colors.ACTIONPOSITIVE}
          disabled={!target || !!printing}
          onPress={() => void print()}
        />
        {printing ? (
          <Text role="status" style={styles.status}>
            {translate._(printing === 'waits' ? WAITS : 'Yazdırılıyor')}
          </Text>
        ) : null}
      </View>
      <Preview text={text} />
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  body: { padding: 12, borderBottomWidth: 1, borderColor: colors.BORDERCOLOR },
  status: { marginTop: 8, textAlign: 'center', fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
});
